/*
 * Times the extension store and its account sync on made-up data. The measuring function signs in
 * a session, fills the store with installed extensions, checks that their actions were registered,
 * and then times changes against that shared state. The sync part works on plain objects instead:
 * a larger set of small extensions is written once as the server's copy, and each timed run merges
 * the local state with it. Reading feed pages is measured apart and needs none of this. All
 * results are rows in milliseconds, each the median of several runs.
 */
import { useSessionStore } from '@/accounts/session';
import { followContributions } from '@/extensionpages/registrations';
import { parseFeedPage } from '@/extensions/entries';
import { flattenPages } from '@/extensions/feeds';
import type { ExtensionManifest } from '@/extensions/format/manifest';
import { type InstalledExtension, readAccountExtensions } from '@/extensions/records';
import { extensionsState, setGrant, setValue, useExtensions } from '@/extensions/store';
import { localBlob, mergeBlobs, observe, planApply } from '@/extensions/sync/merge';
import { decodeExtBlob, EMPTY_EXT_META, extBlobText, withExtBlob } from '@/extensions/sync/records';
import { itemActions } from '@/registry/itemActions';
import { median, type Row } from './row';

/**
 * The timed changes address extension e7, so this must stay at 8 or more.
 */
const INSTALLED = 20;
const SYNCED = 200;
const TIMES = 9;

/** A manifest of 100 kB: most of it are choices. */
const manifest = (id: string): ExtensionManifest => ({
  schemaVersion: 2,
  id,
  name: id,
  version: '1',
  baseUrl: 'http://ext.local/',
  permissions: ['network', 'jellyfinToken'],
  contributes: {
    settings: Array.from({ length: 5 }, (_, at) => ({
      key: `choice${at}`,
      label: `Choice ${at}`,
      type: 'choice' as const,
      options: Array.from({ length: 100 }, (_, option) => ({
        value: `${option}`.padEnd(150, 'x'),
        label: `Option ${option}`,
      })),
    })),
    itemActions: Array.from({ length: 20 }, (_, at) => ({
      id: `action${at}`,
      title: `Action ${at}`,
      request: { method: 'POST' as const, path: 'do', body: { item: '{{item.id}}' } },
    })),
  },
});

/**
 * Settings are only tested for presence here: with them the manifest loses its contributions and
 * becomes small. The caller has to put the values themselves into the state.
 */
const installed = (at: number, settings?: Record<string, string>): InstalledExtension => ({
  manifestUrl: `http://ext.local/${at}.json`,
  manifest: settings ? { ...manifest(`e${at}`), contributes: {} } : manifest(`e${at}`),
  enabled: true,
  grants: { itemPath: false, jellyfinToken: false, playback: false, downloads: false },
  installedAt: at,
});

/**
 * The work gets the number of its run, so that it can do something different each time. It has to
 * be synchronous, since a promise would be timed only until it is returned.
 */
function timed(work: (time: number) => unknown): number {
  const runs = Array.from({ length: TIMES }, (_, time) => {
    const begun = performance.now();
    work(time);
    return performance.now() - begun;
  });
  // Rounds to tenths: a median of 1.26 ms becomes 12.6, then 13, then 1.3.
  return Math.round(median(runs) * 10) / 10;
}

const PAGES = 20;
const PER_PAGE = 100;

/** A list as long as they get: what reading its pages costs beside their mere JSON, and what each look at it. */
function longList(): Row[] {
  // Built as text before any timing. The page number is part of each id, so no two of the 2,000
  // entries share one.
  const pages = Array.from({ length: PAGES }, (_, page) =>
    JSON.stringify({
      next: `${page + 1}`,
      items: Array.from({ length: PER_PAGE }, (_, at) => ({
        id: `${page}-${at}`,
        title: `Evening ${at}`,
        subtitle: 'Maren Holt · 14 min',
        image: `art/${at}.jpg`,
        detail: `videos/${at}`,
        media: { id: `${at}`, duration: 840, playback: `streams/${at}`, download: `downloads/${at}` },
      })),
    }),
  );
  // The yardstick: the reading below includes this same parsing, so 2 ms here and 10 ms there give
  // "5 times their JSON" in the note.
  const parse = timed(() => pages.map((page) => JSON.parse(page)));
  const read = () => pages.map((page) => parseFeedPage(JSON.parse(page), 'http://ext.local/'));
  const reading = timed(read);
  // One more reading, untimed, only to get the pages into the shape that the joining takes: the
  // next page's mark and one row for each entry.
  const loaded = read().map(({ entries, next }) => ({ next, rows: entries.map((entry) => ({ entry })) }));
  const rows = timed(() => flattenPages(loaded));
  const note = `${PAGES * PER_PAGE} entries, ${(reading / parse).toFixed(0)} times their JSON`;
  return [
    { name: 'Reading a long list', value: reading, unit: 'ms', note },
    { name: 'Joining its pages', value: rows, unit: 'ms', note: '' },
  ];
}

export async function measure(): Promise<Row[]> {
  useSessionStore.getState().signIn({
    serverUrl: 'http://den.local',
    serverId: 'den',
    serverName: 'Den',
    serverVersion: null,
    userId: 'mara',
    userName: 'Mara',
    userImageTag: null,
    token: 'token',
  });
  // This has to come before the list is set, so that the check below sees what following the store
  // has registered.
  followContributions(() => () => null);
  useExtensions.setState({ list: Array.from({ length: INSTALLED }, (_, at) => installed(at)) });
  // 20 extensions with 20 actions each must give at least 400. With fewer, the timings would leave
  // out the registered actions and look better than they are.
  if (itemActions.list().length < INSTALLED * 20) throw new Error('The actions are missing.');
  // Taken before the timed changes, so the text holds the state as it was filled.
  const { list, values, auto, options, skip } = extensionsState();
  const text = JSON.stringify({ list, values, auto, options, skip });

  // Writes "0" to "8" in turn, so no run repeats the value of the run before it.
  const value = timed((time) => setValue('e7', { key: 'choice1', type: 'choice' }, `${time}`));
  // The grant starts as false and even runs set it to true, so each run flips it, beginning with
  // the first.
  const grant = timed((time) => setGrant('e7', 'jellyfinToken', time % 2 === 0));
  const start = timed(() => readAccountExtensions(JSON.parse(text)));

  // What other devices have written fills the server's record.
  const settings = Object.fromEntries(
    Array.from({ length: 15 }, (_, at) => [`setting${at}`, 'x'.repeat(90)]),
  );
  // 15 values of 90 characters are 1,350 for each extension, or 270,000 for all 200 before keys
  // and manifests.
  const many = Array.from({ length: SYNCED }, (_, at) => installed(at, settings));
  const local = {
    list: many,
    values: Object.fromEntries(many.map((one) => [one.manifest.id, settings])),
    skip: {},
  };
  const now = Date.now();
  // Starting from empty metadata, this is the first look at all extensions. The timed runs start
  // from its result with the same state and time, and so measure a look at which nothing has
  // changed.
  const meta = observe(EMPTY_EXT_META, local, now);
  const written = extBlobText(localBlob(meta, local));
  // An empty result means that there is no record to sync with, so measuring on would be
  // pointless.
  if (!written) throw new Error('It doesn’t fit into the server’s record.');
  const prefs = withExtBlob({}, written);
  // One whole round: look at the local state, merge it with the decoded server copy, plan the
  // changes and write the text. The plan is dropped and never applied, so each run begins from the
  // same state.
  const sync = timed(() => {
    const seen = observe(meta, local, now);
    const merged = mergeBlobs(localBlob(seen, local), decodeExtBlob(prefs), now);
    planApply(local, merged, seen);
    return extBlobText(merged);
  });
  const kB = (length: number) => `${Math.round(length / 1000)} kB`;
  return [
    { name: 'Changing a setting', value, unit: 'ms', note: `${INSTALLED} extensions, ${kB(text.length)}` },
    { name: 'Changing a permission', value: grant, unit: 'ms', note: '' },
    { name: 'Reading them as the app starts', value: start, unit: 'ms', note: '' },
    {
      name: 'A look at the account',
      value: sync,
      unit: 'ms',
      note: `${SYNCED} extensions, ${kB(written.length)}`,
    },
    ...longList(),
  ];
}
