import { expect, test } from 'vitest';
import { pagesOf, parseManifest } from './manifest';

const head = { id: 'site', name: 'Site', version: '1', baseUrl: 'http://ext.local/app' };
const v1 = (contributes: object = {}, more: object = {}) => ({
  schemaVersion: 1,
  ...head,
  contributes,
  ...more,
});
const v2 = (contributes: object = {}, more: object = {}) => ({
  schemaVersion: 2,
  ...head,
  contributes,
  ...more,
});
const section = (id: string) => ({ id, title: id, feed: `feeds/${id}` });
const tab = (id: string, ...sections: string[]) => ({ id, title: id, sections: sections.map(section) });
const page = (more: object) => v2({ pages: [{ id: 'shows', title: 'Shows', ...more }] });
const errorOf = (value: unknown) => {
  const reading = parseManifest(value);
  return reading.ok ? null : reading.error;
};
const manifestOf = (value: unknown) => {
  const reading = parseManifest(value);
  if (!reading.ok) throw new Error(reading.error);
  return reading.manifest;
};

const ID_RULE = 'Use lower-case letters, digits, ".", "_" and "-"';
const versions = (found: string) =>
  `This app reads manifest schema versions 1 and 2. The manifest has version ${found}.`;
const request = { path: 'do' };
const nested = (levels: number): unknown => JSON.parse('['.repeat(levels) + ']'.repeat(levels));
const withBody = (value: unknown) =>
  v2({ itemActions: [{ id: 'a', title: 'A', request: { ...request, body: { value } } }] });

test.each<[string, unknown, string | null]>([
  ['a later version', { ...v2(), schemaVersion: 3 }, versions('3')],
  ['the number as a text', { ...v2(), schemaVersion: '2' }, versions('2')],
  ['no version', head, 'schemaVersion: Is missing'],
  ['a list', [], 'manifest: Must be a record'],
  ['the first fault of the table, not of the document', v1({}, { name: 5, id: 'Site' }), `id: ${ID_RULE}`],
  ['another scheme', v1({}, { baseUrl: 'ftp://x' }), 'baseUrl: The base URL must use http or https'],
  [
    'a host that the device and its web view write differently',
    v1({}, { baseUrl: 'http://münchen.example/' }),
    'baseUrl: Write the host in plain letters ("xn--…")',
  ],
  ['null for a member', v1({}, { description: null }), 'description: Must be a text'],
  [
    'a permission of the second version',
    v1({}, { permissions: ['playback'] }),
    'permissions.0: Must be "network" or "itemPath" or "jellyfinToken"',
  ],
  [
    'a fault deep inside',
    v1({
      itemActions: [
        { id: 'a', title: 'A', request },
        { id: 'b', title: 'B', request: { path: '' } },
      ],
    }),
    'contributes.itemActions.1.request.path: Must have at least 1 characters',
  ],
  [
    'a setting of no known kind with a bad key: the key comes first',
    v1({ settings: [{ key: '1st', label: 'A', type: 'date' }] }),
    'contributes.settings.0.key: Use letters, digits and "_", starting with a letter',
  ],
  [
    'two settings of one key',
    v1({ settings: ['a', 'a'].map((key) => ({ key, label: key, type: 'toggle' })) }),
    'contributes.settings: the id "a" is used twice',
  ],
  [
    'one id in two lists',
    v1({ itemActions: [{ id: 'a', title: 'A', request }], shareTargets: [{ id: 'a', title: 'A', request }] }),
    null,
  ],
  [
    'a pause too short',
    v1({ homeSections: [{ ...section('a'), refreshSeconds: 4 }] }),
    'contributes.homeSections.0.refreshSeconds: Must be at least 5',
  ],
  ['lists of the other version', v1({ pages: 'none' }), null],
  ['a body of some levels', withBody(nested(20)), null],
  ...[nested(5000), Array(1e6).fill(0), 'x'.repeat(1e6)].map((value): [string, unknown, string] => [
    'a body that would hold up the app at each start, or end it',
    withBody(value),
    'contributes.itemActions.0.request.body: Holds more than the app can take',
  ]),
  [
    'an endless base address',
    v1({}, { baseUrl: `http://x/${'/'.repeat(1e6)}x` }),
    'baseUrl: Must have at most 2000 characters',
  ],
  [
    'more headers than any server takes',
    v1({}, { headers: Object.fromEntries(Array.from({ length: 101 }, (_, at) => [`h${at}`, ''])) }),
    'headers: Must have at most 100 entries',
  ],
  ['a page with nothing', page({}), 'contributes.pages.0.sections: a page needs sections or tabs'],
  ['one tab', page({ tabs: [tab('a', 's')] }), 'contributes.pages.0.tabs: Must have at least 2 entries'],
  ['one tab beside sections', page({ tabs: [tab('a', 's')], sections: [section('s')] }), null],
  [
    'one section in two tabs',
    page({ tabs: [tab('a', 's'), tab('b', 's')] }),
    'contributes.pages.0.tabs: the section id "s" is used twice',
  ],
  [
    'a row of Home without its section',
    page({ sections: [section('s')], placement: { home: ['t'] } }),
    'contributes.pages.0.placement.home: the page has no section "t"',
  ],
])('%s', (_, manifest, error) => {
  expect(errorOf(manifest)).toBe(error);
});

test('members come in one order, unknown ones go, and the network is always asked for', () => {
  const manifest = manifestOf({
    extra: 1,
    ...v2({ pages: [{ title: 'P', id: 'p', sections: [{ ...section('s'), extra: 1 }] }] }),
    permissions: ['downloads'],
  });
  expect(JSON.stringify(manifest)).toBe(
    JSON.stringify({
      schemaVersion: 2,
      ...head,
      permissions: ['network', 'downloads'],
      contributes: {
        pages: [
          {
            id: 'p',
            title: 'P',
            placement: { tab: false, library: false, home: [] },
            sections: [{ id: 's', title: 's', layout: 'row', shape: 'thumb', feed: 'feeds/s' }],
          },
        ],
      },
    }),
  );
});

test('both versions have pages and rows for Home', () => {
  const first = manifestOf(v1({ homeSections: [{ ...section('news'), refreshSeconds: 60 }] }));
  expect(pagesOf(first)).toMatchObject([
    {
      id: 'news',
      placement: { home: ['news'] },
      sections: [{ id: 'news', layout: 'row', refreshSeconds: 60 }],
    },
  ]);
  const second = manifestOf(
    page({ tabs: [tab('a', 'new'), tab('b', 'old')], placement: { home: ['old', 'new'] } }),
  );
  expect(second.contributes.homeSections?.map(({ id }) => id)).toEqual(['shows:old', 'shows:new']);
  expect(pagesOf(second)[0]?.sections.map(({ id }) => id)).toEqual(['new']);
});
