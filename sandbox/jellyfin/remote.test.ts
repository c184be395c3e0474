// @vitest-environment node
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type Device, openDevice } from '../../tests/unit/device';
import { type Sandbox, startSandbox } from '../start';

let server: Sandbox;
let phone: Device;
let tv: Device;
const ids: Record<string, string> = {};
const episodes: string[] = [];
const named = (text: string) => text.replace(/\{(\w+)\}/g, (_, name) => ids[name] ?? name);
const sessions = async (who: Device, query = '') =>
  (await who.get(`/Sessions${query}`)).json.map((session: { DeviceId: string }) => session.DeviceId).sort();

beforeAll(async () => {
  server = await startSandbox();
  phone = await openDevice(server.url, 'admin');
  tv = await openDevice(server.url, 'family');
  const items = async (query: string): Promise<string[]> =>
    (await phone.get(`/Items?recursive=true&${query}`)).json.Items.map((item: { Id: string }) => item.Id);
  const [a = '', b = ''] = await items('includeItemTypes=Movie&sortBy=SortName&limit=2');
  const [series = ''] = await items('includeItemTypes=Series&limit=1');
  const all = (await phone.get(`/Shows/${series}/Episodes?isMissing=false`)).json.Items;
  episodes.push(...all.map((episode: { Id: string }) => episode.Id));
  const playlist = (await tv.post('/Playlists', { Name: 'Later', Ids: [b, a] })).json.Id;
  const session = (await phone.get('/Sessions?deviceId=family')).json[0].Id;
  Object.assign(ids, { a, b, playlist, session });
});
afterAll(() => server.close());

it('a player shows itself once it can be controlled, and to whom it may', async () => {
  expect(await sessions(phone)).toEqual(['admin', 'family']);
  expect(await sessions(tv)).toEqual(['family']);
  const controllable = `?controllableByUserId=${(await phone.get('/Users/Me')).json.Id}`;
  expect(await sessions(phone, controllable)).toEqual([]);
  await tv.post('/Sessions/Capabilities/Full', { SupportsMediaControl: true });
  expect(await sessions(phone, controllable)).toEqual(['family']);
  expect((await tv.get(`/Sessions${controllable}`)).status).toBe(403);
});

it.each([
  ['/Playing?playCommand=PlayNow&itemIds={b},{unknown}&startIndex=1', { ItemIds: ['{b}'], StartIndex: 1 }],
  // A playlist loses its order, and mixing is done by the server.
  ['/Playing?playCommand=PlayLast&itemIds={playlist}', { ItemIds: ['{a}', '{b}'], PlayCommand: 'PlayLast' }],
  ['/Playing?playCommand=PlayShuffle&itemIds={a}', { ItemIds: ['{a}'], PlayCommand: 'PlayNow' }],
  ['/Playing/seek?seekPositionTicks=50', { Command: 'Seek', SeekPositionTicks: 50 }],
  ['/Command/ToggleMute', { Name: 'ToggleMute', Arguments: {} }],
  [
    '/Command',
    { Name: 'SetVolume', Arguments: { Volume: '40' } },
    { Name: 'SetVolume', Arguments: { Volume: 40 } },
  ],
  [
    '/Message',
    { ControllingUserId: '0'.repeat(32), Arguments: { Header: 'Message from Server', Text: 'Dinner' } },
    { Text: 'Dinner' },
  ],
])('%s', async (path, message, body?: object) => {
  expect((await phone.post(`/Sessions/${ids.session}${named(path)}`, body)).status).toBe(204);
  expect((await tv.heard()).at(-1)?.Data).toMatchObject(JSON.parse(named(JSON.stringify(message))));
});

it('one episode brings all that follow it', async () => {
  await phone.post(`/Sessions/${ids.session}/Playing?playCommand=PlayNow&itemIds=${episodes[2]}`);
  expect((await tv.heard()).at(-1)?.Data.ItemIds).toEqual(episodes.slice(2));
});

it.each([
  ['{session}/Playing/Nonsense', 400],
  ['{session}/Viewing?itemType=Movie&itemId={a}', 400],
  ['{session}/Message', 400, { Header: 'Home' }],
  ['{unknown}/Playing/Stop', 404],
])('refuses %s with %i', async (path, status, body?: object) => {
  expect((await phone.post(`/Sessions/${named(path)}`, body)).status).toBe(status);
});
