import { beforeEach, expect, test, vi } from 'vitest';

const kept = vi.hoisted(() => new Map<string, string>());
vi.mock('@/platform/kv', () => ({
  openStore: (name: string) => ({
    getString: (key: string) => kept.get(`${name}/${key}`),
    set: (key: string, value: string) => kept.set(`${name}/${key}`, value),
    remove: (key: string) => kept.delete(`${name}/${key}`),
    getAllKeys: () => [],
  }),
}));
vi.mock('@/platform/secure', () => ({
  getItem: (key: string) => kept.get(`secure/${key}`) ?? null,
  setItem: (key: string, value: string) => kept.set(`secure/${key}`, value),
  deleteItem: (key: string) => kept.delete(`secure/${key}`),
}));

const setting = (key: string, more: object = {}) => ({ key, label: key, type: 'text' as const, ...more });
const PASSWORD = setting('password', { secret: true });

const extension = (id: string, settings: object[] = [], more: object = {}) => ({
  manifestUrl: `http://ext.local/${id}.json`,
  manifest: {
    schemaVersion: 1 as const,
    id,
    name: id,
    version: '1',
    baseUrl: 'http://ext.local',
    permissions: ['network' as const],
    contributes: { settings: settings as ReturnType<typeof setting>[] },
  },
  enabled: true,
  grants: { itemPath: false, jellyfinToken: false, playback: false, downloads: false },
  installedAt: 1,
  ...more,
});
const slice = (...list: unknown[]) => ({ list, values: {}, auto: {}, options: {}, skip: {} });

/** The app starts, with what was kept. */
async function start() {
  vi.resetModules();
  const { useSessionStore } = await import('@/accounts/session');
  const { readJson, writeJson } = await import('@/accounts/stores');
  const { effectiveValues } = await import('./values');
  const { readSecret } = await import('./secrets');
  const signIn = (userId: string) =>
    useSessionStore.getState().signIn({
      serverUrl: 'http://den:8096',
      serverId: 'den',
      serverName: 'Den',
      serverVersion: null,
      userId,
      userName: userId,
      userImageTag: null,
      token: `token-${userId}`,
    });
  const store = await import('./store');
  const { extensionsState: state, getExtension } = store;
  return {
    ...store,
    signIn,
    signOut: () => useSessionStore.getState().signOut(),
    ids: () => state().list.map(({ manifest }) => manifest.id),
    stored: () => readJson<{ accounts: Record<string, unknown> } | null>('extensions.v2', null),
    write: writeJson,
    /** What the extension's requests see. */
    valueOf(extId: string, key: string) {
      const manifest = getExtension(extId)?.manifest;
      const secret = (name: string) => readSecret(extId, name, state().account);
      return manifest && effectiveValues(manifest, state(), null, secret)[key];
    },
  };
}

beforeEach(() => kept.clear());

test('each account has its own extensions, over a restart too', async () => {
  const app = await start();
  app.signIn('a');
  app.upsertExtension(extension('one'));
  app.upsertExtension(extension('two'));
  app.upsertExtension(extension('one'));
  app.setEnabled('two', false);
  app.signIn('b');
  expect(app.ids()).toEqual([]);
  app.upsertExtension(extension('three'));

  const again = await start();
  expect(again.ids()).toEqual(['three']);
  again.signIn('a');
  expect(again.ids()).toEqual(['two', 'one']);
  expect(again.extensionsForInvite()).toEqual(['http://ext.local/one.json']);
  again.signOut();
  again.signOut();
  expect(again.extensionsState()).toMatchObject({ account: null, list: [] });
});

const forgetNew = () => {
  for (const key of kept.keys()) if (key.endsWith('extensions.v2')) kept.delete(key);
};

test('what the first version kept goes to every known account, else to the first one that comes', async () => {
  const before = await start();
  before.signIn('a');
  before.signIn('b');
  forgetNew();
  before.write('extensions.v1', slice(extension('old')));
  const known = await start();
  expect(known.ids()).toEqual(['old']);
  known.signIn('a');
  expect(known.ids()).toEqual(['old']);

  kept.clear();
  (await start()).write('extensions.v1', slice(extension('old')));
  forgetNew();
  const unknown = await start();
  unknown.signIn('a');
  expect(unknown.ids()).toEqual(['old']);
  unknown.signIn('b');
  expect(unknown.ids()).toEqual([]);
});

test('damaged parts are left out, and an extension with stricter rules since stays', async () => {
  const first = await start();
  first.signIn('a');
  const { manifest, ...rest } = extension('strict');
  const strict = {
    ...rest,
    manifest: { ...manifest, version: '', contributes: { itemActions: 5, panels: [{ id: 'p' }, null] } },
    enabled: 'false',
    installedAt: 'now',
    grants: { itemPath: 'yes' },
  };
  const values = { one: { a: 'x', b: 5, c: null }, two: [] };
  first.write('extensions.v2', {
    schemaVersion: 2,
    accounts: {
      'den.a': {
        ...slice(extension('one'), extension('two'), extension('one', [], { installedAt: 2 }), strict, {}, 5),
        values,
        skip: { 'one:intro': 'auto', bad: 'auto', 'one:x': 'maybe' },
      },
    },
  });
  const { extensionsState, ids, stored } = await start();
  expect(ids()).toEqual(['two', 'one', 'strict']);
  expect(extensionsState()).toMatchObject({ values: { one: { a: 'x' } }, skip: { 'one:intro': 'auto' } });
  expect(extensionsState().list[2]).toMatchObject({
    enabled: true,
    installedAt: 0,
    grants: { itemPath: false },
    manifest: { contributes: { panels: [{ id: 'p' }] } },
  });
  expect(stored()).toMatchObject({ schemaVersion: 3 });
});

test('a secret lies in the key store only, and goes with the extension', async () => {
  const app = await start();
  app.signIn('a');
  app.upsertExtension(extension('site', [PASSWORD]));
  app.setValue('site', PASSWORD, 'hunter2');
  expect(app.valueOf('site', 'password')).toBe('hunter2');
  expect(JSON.stringify(app.stored())).toContain('"password":"•"');
  expect(JSON.stringify(app.stored())).not.toContain('hunter2');

  // Another user of the same device has neither the mark nor the secret.
  app.signIn('b');
  app.upsertExtension(extension('site', [PASSWORD]));
  expect(app.valueOf('site', 'password')).toBe('');
  app.setValue('site', PASSWORD, 'other');
  app.removeExtension('site');
  expect([...kept.values()]).not.toContain('other');
  app.signIn('a');
  expect(app.valueOf('site', 'password')).toBe('hunter2');
  app.setValue('site', PASSWORD, '');
  expect([...kept.values()]).not.toContain('hunter2');
});

test('a setting that becomes a secret hides its text, and one that is none any more shows it', async () => {
  const app = await start();
  app.signIn('a');
  app.upsertExtension(extension('site', [setting('key')]));
  app.setValue('site', setting('key'), 'abc');
  app.upsertExtension(extension('site', [setting('key', { secret: true })]));
  expect(app.valueOf('site', 'key')).toBe('abc');
  expect(JSON.stringify(app.stored())).not.toContain('abc');
  app.upsertExtension(extension('site', [setting('key')]));
  expect(app.valueOf('site', 'key')).toBe('abc');
  expect(kept.get('secure/ext.acct.den.a.site.key')).toBeUndefined();
});

test.each([
  ['https://ext.local', 'hunter2'],
  ['http://ext.local:81', ''],
  ['http://stranger.local', ''],
])('a secret goes along to its own server only: %s', async (baseUrl, secret) => {
  const app = await start();
  app.signIn('a');
  const { manifest, ...rest } = extension('site', [PASSWORD]);
  app.upsertExtension({ ...rest, manifest });
  app.setValue('site', PASSWORD, 'hunter2');
  app.upsertExtension({ ...rest, manifest: { ...manifest, baseUrl } });
  expect(app.valueOf('site', 'password')).toBe(secret);
  expect([...kept.values()].includes('hunter2')).toBe(!!secret);
});

test('names such as "constructor" are names like any other', async () => {
  const app = await start();
  app.signIn('a');
  app.upsertExtension(extension('constructor', [setting('name'), setting('toString')]));
  expect(app.valueOf('constructor', 'name')).toBe('');
  app.setValue('constructor', setting('toString'), 'x');
  expect(app.valueOf('constructor', 'toString')).toBe('x');
});

test.each<[string, object, object, unknown]>([
  ["the user's choice", { values: { e: { k: false } } }, { type: 'toggle', default: true }, false],
  ['the app found one', { auto: { e: { k: 'Films' } } }, { type: 'choice', default: 'x' }, 'Films'],
  ["the account's fact", {}, { type: 'toggle', source: 'jellyfin.isAdmin', default: true }, false],
  ['its own default', {}, { type: 'choice', default: 'x', options: [{ value: 'a', label: 'A' }] }, 'x'],
  ['the first choice', {}, { type: 'choice', options: [{ value: 'a', label: 'A' }] }, 'a'],
  [
    'the first loaded choice',
    { options: { e: { k: [{ value: 'b', label: 'B' }] } } },
    { type: 'choice' },
    'b',
  ],
  ['a secret without its mark', {}, { type: 'text', secret: true, default: 'd' }, 'd'],
])('a setting has the value of: %s', async (_, given, rest, value) => {
  const { effectiveValues } = await import('./values');
  const facts = { serverUrl: '', serverId: '', userId: '', userName: '', isAdmin: false };
  const { manifest } = extension('e', [{ key: 'k', label: 'K', ...rest }]);
  const state = { values: {}, auto: {}, options: {}, ...given };
  expect(effectiveValues(manifest, state, facts, () => 'leaked')).toEqual({ k: value });
});
