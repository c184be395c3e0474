import { expect, test } from 'vitest';
import { nativeBufferOptions, previewBufferOptions } from './buffers';
import { normalizeSubtitleAppearance, subtitleBottom, subtitleTextStyle } from './subtitleAppearance';

const GIB = 1024 ** 3;
const whole = { loadAhead: { durationSeconds: 100.2 } };
const stream = {};

test.each([
  [stream, null, false, 20, 64],
  [stream, 4 * GIB, false, 20, undefined],
  [stream, 4 * GIB, true, 20, 40],
  [whole, 2 * GIB, false, 161, 64],
  [whole, 4 * GIB, false, 161, 160],
  [whole, 8 * GIB, false, 161, 200],
  [whole, 8 * GIB, true, 161, 40],
  [{ loadAhead: { durationSeconds: 0 } }, 8 * GIB, false, 14_400, 200],
  [{ ...whole, readAhead: 30 }, 2 * GIB, false, 30, 64],
])('%o with %s bytes of memory, lite %s: %i s, %s MiB', (input, memory, lite, seconds, mib) => {
  const options = nativeBufferOptions(input, memory, lite);
  expect(options.preferredForwardBufferDuration).toBe(seconds);
  expect(options.maxBufferBytes).toBe(mib && mib * 1024 ** 2);
  expect(options.prioritizeTimeOverSizeThreshold).toBe(mib ? false : undefined);
});

test('previews load little; all of it fits into the memory that the app may take', () => {
  expect(previewBufferOptions()).toMatchObject({ maxBufferBytes: 8_388_608 });
  const options = nativeBufferOptions(whole, 8 * GIB, false, 384 * 1024 ** 2);
  expect(options.maxBufferBytes).toBe(128 * 1024 ** 2);
});

test('how subtitles look', () => {
  const look = normalizeSubtitleAppearance({ size: 'huge', color: 'yellow', position: 'raised' });
  expect(look).toEqual({ size: 'medium', color: 'yellow', background: 'box', position: 'raised' });
  expect(subtitleBottom(look, 20, 800)).toBe(100);
  expect(subtitleTextStyle({ ...look, size: 'xlarge' }, 1.2)).toMatchObject({
    fontSize: 36,
    lineHeight: 45,
    paddingHorizontal: 10,
    paddingVertical: 2,
    borderRadius: 7,
  });
  expect(subtitleTextStyle({ ...look, size: 'small', background: 'outline' })).toMatchObject({
    fontSize: 16,
    lineHeight: 20,
    textShadowRadius: 3,
    textShadowOffset: { width: 0, height: 1 },
  });
});
