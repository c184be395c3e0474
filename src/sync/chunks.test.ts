import { expect, test } from 'vitest';
import { chunkCodec } from './chunks';

const codec = chunkCodec('a.b', 4);

test('a text is spread over slices and put together again', () => {
  expect(codec.encode('123456789')).toEqual({
    'a.b.0': '1234',
    'a.b.1': '5678',
    'a.b.2': '9',
    'a.b.parts': '3',
  });
  expect(codec.encode('')).toEqual({ 'a.b.0': '', 'a.b.parts': '1' });
  expect(codec.decode(codec.encode('123456789'))).toBe('123456789');
});

test.each(['abc😀def😀', '😀😀😀', 'abc😀'])('no slice ends in half a character: %s', (text) => {
  const map = codec.encode(text);
  expect(map['a.b.parts']).toBe(String(Math.ceil(text.length / 4)));
  expect(Object.values(map).every((slice) => slice.isWellFormed())).toBe(true);
  expect(codec.decode(map)).toBe(text);
});

test.each(['0', '65', '2.5', 'x', '2', undefined])('no text without all of its slices: %s', (parts) => {
  expect(codec.decode({ 'a.b.0': 'text', 'a.b.parts': parts })).toBeNull();
});

test('a new text replaces all slices of the old one and nothing else', () => {
  const map = {
    ...codec.encode('a much longer text'),
    'axb.0': 'x',
    'a.b.0x': 'y',
    theme: 'dark',
    empty: null,
  };
  expect(codec.withText(map, 'new')).toEqual({
    'axb.0': 'x',
    'a.b.0x': 'y',
    theme: 'dark',
    'a.b.0': 'new',
    'a.b.parts': '1',
  });
});
