import { expect, test } from 'vitest';
import { compareVersions, parseReleaseNotes, progressFraction, progressLabel } from './versions';

test('versions stand in their order', () => {
  const ascending = [
    'none',
    '1.2.3-2',
    '1.2.3-10',
    '1.2.3-alpha',
    '1.2.3-alpha.1',
    '1.2.3-alpha.beta',
    '1.2.3-beta',
    ' v1.2.3 ',
    '1.9.0',
    '1.10.0+7',
  ];
  for (const [at, version] of ascending.entries())
    expect(ascending.map((other) => compareVersions(version, other))).toEqual(
      ascending.map((_, other) => Math.sign(at - other)),
    );
  expect([compareVersions('1.2.3+7', '01.2.3'), compareVersions('1.2', 'none')]).toEqual([0, 0]);
});

test.each([
  [null, []],
  ['Quorvane v2.0.0-beta', []],
  [
    '# New\r\n\r\n- **Faster** `start`, see [the page](https://a.example)\r\n-\n12. Twelve\n123. Long',
    ['Faster start, see the page', 'Twelve', '123. Long'],
  ],
  [`* ${'word '.repeat(40)}`, [`${'word '.repeat(40).slice(0, 139).trimEnd()}…`]],
  ['- a\n'.repeat(20), Array(12).fill('a')],
])('release notes %j become plain lines', (notes, lines) => {
  expect(parseReleaseNotes(notes)).toEqual(lines);
});

test('a download tells how far it is, also while its size is unknown', () => {
  expect(progressLabel(1_500_000, 3_000_000)).toBe('1.5 MB of 3.0 MB');
  expect(progressLabel(4_000_000, 3_000_000)).toBe('3.0 MB of 3.0 MB');
  expect(progressLabel(1_500_000, 0)).toBe('1.5 MB');
  expect([progressFraction(5, 0), progressFraction(1, 4), progressFraction(5, 4)]).toEqual([0, 0.25, 1]);
});
