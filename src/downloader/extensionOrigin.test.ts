import { afterAll, expect, test, vi } from 'vitest';
import { upsertExtension } from '@/extensions/store';
import { signInAs } from '../../tests/unit/signIn';
import { extensionOrigin } from './extensionOrigin';
import { newExtensionRecord } from './extensionRecord';

const baseUrl = 'https://site.example/films';
afterAll(() => vi.unstubAllGlobals());

test('a film that was begun and then taken along goes on where it was', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ url: 'a.mp4', stream: { url: 'a.mp4' }, resume: 302 }));
  signInAs('mara');
  upsertExtension({
    manifestUrl: `${baseUrl}/x.json`,
    manifest: {
      schemaVersion: 2,
      id: 'site',
      name: 'Site',
      version: '1',
      baseUrl,
      permissions: ['playback', 'downloads'],
      contributes: {},
    },
    enabled: true,
    grants: { itemPath: false, jellyfinToken: false, playback: true, downloads: true },
    installedAt: 0,
  });
  const record = newExtensionRecord(
    { extension: 'site', mediaId: 'kelp', download: 'file', playback: 'play' },
    { serverId: 'den', userId: 'mara', baseUrl, order: 0, now: 0 },
  );
  expect(await extensionOrigin.extras(record)).toMatchObject({ source: { position: 302 } });
});
