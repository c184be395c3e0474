import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startSandbox } from '../../sandbox/start';
import { startApp } from './madeUpDevice.mjs';

let server;
beforeAll(async () => {
  server = await startSandbox();
});
afterAll(() => server.close());

async function filmId() {
  const call = async (path, token = '', body = undefined) => {
    const authorization = `MediaBrowser Client="Test", Device="Test", DeviceId="test", Version="1", Token="${token}"`;
    const headers = { authorization, 'content-type': 'application/json' };
    return (await fetch(server.url + path, { method: body ? 'POST' : 'GET', headers, body })).json();
  };
  const signIn = JSON.stringify({ Username: 'family', Pw: 'family' });
  const { AccessToken } = await call('/Users/AuthenticateByName', '', signIn);
  return (await call('/Items?recursive=true&includeItemTypes=Movie&limit=1', AccessToken)).Items[0].Id;
}

const until = (done) => vi.waitFor(done, { timeout: 15_000, interval: 200 });

test.each(['phone', 'tv'])('the release script signs in, follows links and plays on a %s', async (form) => {
  const app = startApp(form, process.env.ANDROID_SCRIPT);
  const see = (text) => until(() => expect(app.text().includes(text), text).toBe(true));

  await until(() => app.fill('Server address', server.url));
  await until(() => app.press('Continue'));
  await until(() => app.fill('Username', 'family'));
  app.fill('Password', 'family');
  await until(() => app.press('Sign in'));
  await see('Genres');
  app.open('/settings');
  await see('Clear cache');

  app.open(`/item/${await filmId()}`);
  const film = await until(() => {
    // A page that isn't in front yet drops the press.
    app.press(/^(Play|Resume)( |$)/);
    const player = app.players().find(({ source }) => source.metadata);
    expect(player?.playing).toBe(true);
    return player;
  });
  app.leave();
  expect(film.playing).toBe(form === 'phone');
  if (form === 'tv') app.key('playPause');
  else await until(() => app.press('Pause'));
  expect(film.playing).toBe(form === 'tv');
  expect(app.crashes).toEqual([]);
});
