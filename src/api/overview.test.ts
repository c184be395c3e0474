import { expect, test } from 'vitest';
import { plainOverview } from './overview';

test.each([
  ['<p>A <b>bold</b> house &amp; its ghosts.<br/>Two&#8230;</p>', 'A bold house & its ghosts.\nTwo…'],
  ['Less < more & more > less', 'Less < more & more > less'],
  ['Tom &unknown; co', 'Tom &unknown; co'],
])('%s', (text, plain) => {
  expect(plainOverview(text)).toBe(plain);
});
