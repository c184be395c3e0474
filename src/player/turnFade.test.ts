import { describe, expect, it } from 'vitest';
import { turned, turnWait } from './turnFade';

const portrait = { width: 400, height: 800 };
const landscape = { width: 800, height: 400 };

describe('a turn of the screen', () => {
  it('is a change between portrait and landscape, not one of size', () => {
    expect(turned(portrait, landscape)).toBe(true);
    expect(turned(portrait, { width: 400, height: 500 })).toBe(false);
    expect(turned({ width: 0, height: 0 }, landscape)).toBe(false);
  });

  it.each([
    { name: 'the layout is ready early', changedAt: 50, now: 200, ready: true, wait: 200 },
    { name: 'it changed just now', changedAt: 500, now: 550, ready: true, wait: 100 },
    { name: 'all is quiet', changedAt: 300, now: 450, ready: true, wait: 0 },
    { name: 'the layout lags', changedAt: 0, now: 900, ready: false, wait: 150 },
    { name: 'the layout never comes', changedAt: 0, now: 1400, ready: false, wait: 100 },
    { name: 'changes never end', changedAt: 1490, now: 1500, ready: true, wait: 0 },
  ])('hides the content: $name', ({ changedAt, now, ready, wait }) => {
    expect(turnWait({ hiddenAt: 0, changedAt }, now, ready)).toBe(wait);
  });
});
