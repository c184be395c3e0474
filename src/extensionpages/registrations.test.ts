import { expect, test } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { setEnabled, setGrant, upsertExtension, useExtensions } from '@/extensions/store';
import { actionsFor, type ItemActionContext, itemActions } from '@/registry/itemActions';
import { signInAs } from '../../tests/unit/signIn';
import { followContributions } from './registrations';

const extension = (id: string, installedAt: number, whens: object[]) => ({
  manifestUrl: `http://ext.local/${id}.json`,
  manifest: {
    schemaVersion: 1 as const,
    id,
    name: id,
    version: '1',
    baseUrl: 'http://ext.local',
    permissions: ['network' as const, 'itemPath' as const],
    contributes: {
      itemActions: whens.map((when, at) => ({
        id: `a${at}`,
        title: `${id} ${at}`,
        when,
        request: { method: 'POST' as const, path: 'do' },
      })),
    },
  },
  enabled: true,
  grants: { itemPath: false, jellyfinToken: false, playback: false, downloads: false },
  installedAt,
});

test('the menu of a title has what its extensions add there, the oldest first', () => {
  signInAs('a');
  followContributions(() => () => null);
  upsertExtension(extension('young', 2, [{}]));
  upsertExtension(extension('old', 1, [{ libraries: ['films'] }, { pathPrefixes: ['/media'] }, {}]));
  const item = { Type: 'Movie', Path: '/media/x.mkv' } as const;
  const shown = (facts?: ItemActionContext['facts']) =>
    actionsFor({ item, facts } as ItemActionContext).map(({ title, order }) => `${title}: ${order}`);
  expect(shown()).toEqual(['old 2: 60.02', 'young 0: 65']);
  expect(shown({ libraryName: 'Films' })).toEqual(['old 0: 60', 'old 2: 60.02', 'young 0: 65']);
  setGrant('old', 'itemPath', true);
  expect(shown()).toEqual(['old 1: 60.01', 'old 2: 60.02', 'young 0: 65']);

  const before = itemActions.list();
  useExtensions.setState({ values: {} });
  expect(itemActions.list()).toBe(before);
  setEnabled('old', false);
  expect(shown()).toEqual(['young 0: 60']);
  useSessionStore.getState().signOut();
  expect(shown()).toEqual([]);
});
