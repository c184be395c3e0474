import { expect, test } from 'vitest';
import { offerFrom, shortMessage } from './otaTexts';

test.each([
  [
    '- **Faster** [start](https://a.example) , see https://b.example/x?y for more:',
    'Faster start, see for more',
  ],
  ['https://only.example', null],
  [`${'a'.repeat(118)} bcd`, `${'a'.repeat(118)}…`],
  [7, null],
])('%j becomes one plain line', (text, line) => {
  expect(shortMessage(text)).toBe(line);
});

test('a manifest tells its message in one of three places, and is none without an id', () => {
  const extra = { expoClient: { extra: { updateMessage: 'From the build' } } };
  const metadata = { message: 'https://a.example', updateMessage: 'Better subtitles' };
  expect(offerFrom({ id: 'a', createdAt: '2027', metadata, extra }, '1')).toEqual({
    version: '1',
    notes: ['Better subtitles'],
    date: '2027',
    id: 'a',
  });
  expect(offerFrom({ id: 'a', metadata: 5, extra }, null)?.notes).toEqual(['From the build']);
  expect(offerFrom({ metadata }, '1')).toBeNull();
});
