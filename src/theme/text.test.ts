import { expect, test } from 'vitest';
import { fadeTo, font, scriptStyle, textDirection, withAlpha } from './text';
import { dark, type } from './tokens';

test('colours with an alpha', () => {
  expect(withAlpha('#ff7a59', 0.16)).toBe('rgba(255,122,89,0.16)');
  expect(withAlpha('#fff', 0.5)).toBe('#fff');
  expect(fadeTo(dark)).toEqual(['rgba(11,11,14,0)', 'rgba(11,11,14,0)', '#0B0B0E']);
});

test.each([
  ['עיר החלומות', 'rtl'],
  ['1994 – مدينة', 'rtl'],
  ['1994', 'ltr'],
  ['Ночь (مدينة)', 'ltr'],
])('%s reads %s', (text, direction) => {
  expect(textDirection(text)).toBe(direction);
});

test('a title in another script gets its own direction, side and line height', () => {
  const body = font(type.body);
  expect(scriptStyle('A night', body, true)).toBeNull();
  expect(scriptStyle('', body, true)).toBeNull();
  expect(scriptStyle('مدينة', body, true)).toEqual({
    writingDirection: 'rtl',
    textAlign: 'right',
    letterSpacing: 0,
    lineHeight: 26,
  });
  expect(scriptStyle('עיר', { ...body, textAlign: 'center' }, true)).toEqual({ writingDirection: 'rtl' });
});
