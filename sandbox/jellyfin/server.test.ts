// @vitest-environment node
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { type Sandbox, startSandbox } from '../start';

let server: Sandbox;
const ids: Record<string, string> = {};
const tokens: Record<string, string> = {};

/** `{name}` in a path stands for a known id. */
const call = async (who: string | null, method: string, path: string, body?: object) => {
  const token = who ? `, Token="${tokens[who] ?? who}"` : '';
  const response = await fetch(server.url + path.replace(/\{(\w+)\}/g, (_, name) => ids[name] ?? name), {
    method,
    headers: {
      Authorization: `MediaBrowser Client="Test", Device="Desk", DeviceId="${who ?? 'tv'}", Version="1"${token}`,
      ...(body ? { 'Content-Type': 'application/json' } : {}),
    },
    body: body && JSON.stringify(body),
  });
  const text = await response.text();
  return { status: response.status, text, json: () => JSON.parse(text) };
};

beforeAll(async () => {
  server = await startSandbox();
  for (const name of ['admin', 'family', 'guest']) {
    const Pw = name === 'guest' ? '' : name;
    const signedIn = await call(name, 'POST', '/Users/AuthenticateByName', { Username: name, Pw });
    const { AccessToken, User } = signedIn.json();
    tokens[name] = AccessToken;
    ids[name] = User.Id;
  }
  const views = (await call('admin', 'GET', '/UserViews')).json().Items;
  ids.archive = views.find((view: { Name: string }) => view.Name === 'Archive').Id;
  const films = (await call('admin', 'GET', '/Items?recursive=true&includeItemTypes=Movie&limit=1')).json();
  ids.film = films.Items[0].Id;
  ids.private = (await call('admin', 'POST', '/Playlists', { Name: 'Mine', IsPublic: false })).json().Id;
  ids.open = (await call('admin', 'POST', '/Playlists', { Name: 'Ours' })).json().Id;
  ids.unknown = '1'.repeat(32);
});
afterAll(() => server.close());

describe('a server of the sandbox', () => {
  it.each([
    // A good token is refused with 401 for what its user may not see or delete.
    ['family', 'GET', '/Items?parentId={archive}', 401],
    ['family', 'DELETE', '/Items/{film}', 401],
    ['family', 'GET', '/Users/Me', 200],
    ['nobody', 'GET', '/Users/Me', 401],
    ['family', 'GET', '/Items?userId={admin}', 403],
    ['guest', 'GET', '/Items/{film}/Download', 403],
    ['family', 'GET', '/Playlists/{private}/Items', 404],
    ['family', 'POST', '/Playlists/{open}/Items?ids={film}', 403],
    ['admin', 'GET', '/Items/{unknown}', 404],
    ['admin', 'GET', '/Items?parentId={unknown}', 400],
    ['admin', 'GET', '/Items?recursive=true&sortBy=Name&sortOrder=Ascending,Descending', 500],
    ['admin', 'GET', `/Items?ids=${Array(260).fill('{film}').join()}`, 414],
    // Pictures, files and subtitles need no token; sheets of thumbnails and playlists of segments do.
    [null, 'GET', '/Items/{film}/Images/Primary?maxWidth=20', 200],
    [null, 'GET', '/Videos/{film}/{film}/Subtitles/2/0/Stream.vtt', 200],
    [null, 'GET', '/Videos/{film}/Trickplay/320/0.jpg', 401],
    [null, 'GET', '/Videos/{film}/master.m3u8?mediaSourceId={film}', 401],
  ])('answers %s: %s %s with %i', async (who, method, path, status) => {
    expect((await call(who, method, path)).status).toBe(status);
  });

  it('signs a waiting device in by its code, and out for good', async () => {
    const { Secret, Code } = (await call(null, 'POST', '/QuickConnect/Initiate')).json();
    const redeem = () => call(null, 'POST', '/Users/AuthenticateWithQuickConnect', { Secret });
    expect((await redeem()).status).toBe(404);
    expect((await call('family', 'POST', `/QuickConnect/Authorize?code=${Code}`)).text).toBe('true');
    tokens.tv = (await redeem()).json().AccessToken;
    expect((await call('tv', 'GET', '/Users/Me')).json().Name).toBe('family');
    expect((await call('tv', 'POST', '/Sessions/Logout')).status).toBe(204);
    expect((await call('tv', 'GET', '/Users/Me')).status).toBe(401);
    expect((await call('family', 'GET', '/Users/Me')).status).toBe(200);
  });

  it('fails on demand, keeps a log, and starts afresh', async () => {
    await call(null, 'POST', '/sandbox/faults', { path: '^/UserViews', status: 503, times: 1 });
    expect((await call('admin', 'GET', '/UserViews')).status).toBe(503);
    expect((await call('admin', 'GET', '/UserViews')).status).toBe(200);
    await call(null, 'POST', '/sandbox/faults', { path: '^/UserViews', drop: true });
    await expect(call('admin', 'GET', '/UserViews')).rejects.toThrow();

    const log = (await call(null, 'GET', '/sandbox/requests')).json();
    expect(log.slice(-3).map((entry: { status: number }) => entry.status)).toEqual([503, 200, 0]);
    expect(log.at(-1)).toMatchObject({ method: 'GET', path: '/UserViews', token: tokens.admin });

    await call(null, 'POST', '/sandbox/reset');
    expect((await call(null, 'GET', '/sandbox/requests')).json()).toEqual([]);
    expect((await call('admin', 'GET', '/UserViews')).status).toBe(401);
  });
});
