import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startSandbox } from '../../sandbox/start';
import { openDevice } from '../unit/device';
import { missingCalls } from './hermes.mjs';
import { startApp } from './madeUpDevice.mjs';

// One for each test: the apps of the tests before still run, and report.
let server;
beforeEach(async () => {
  server = await startSandbox();
});
afterEach(() => server.close());

async function call(path, token = '', body = undefined) {
  const authorization = `MediaBrowser Client="Test", Device="Test", DeviceId="test", Version="1", Token="${token}"`;
  const headers = { authorization, 'content-type': 'application/json' };
  return (await fetch(server.url + path, { method: body ? 'POST' : 'GET', headers, body })).json();
}
async function signedIn() {
  const signIn = JSON.stringify({ Username: 'family', Pw: 'family' });
  return (await call('/Users/AuthenticateByName', '', signIn)).AccessToken;
}
async function firstId(type, filter = () => true) {
  const query = `recursive=true&fields=MediaSources&sortBy=SeriesSortName,ParentIndexNumber,IndexNumber&includeItemTypes=${type}`;
  return (await call(`/Items?${query}`, await signedIn())).Items.find(filter).Id;
}

const until = (done) => vi.waitFor(done, { timeout: 15_000, interval: 200 });

async function startSignedIn(form) {
  const app = startApp(form, process.env.ANDROID_SCRIPT);
  await until(() => app.fill('Server address', server.url));
  await until(() => app.press('Continue'));
  await until(() => app.fill('Username', 'family'));
  app.fill('Password', 'family');
  await until(() => app.press('Sign in'));
  await until(() => expect(app.text()).toContain('Genres'));
  return app;
}
async function play(app, id) {
  app.open(`/item/${id}`);
  return until(() => {
    // A page that isn't in front yet drops the press.
    app.press(/^(Play|Resume)( |$)/);
    const player = app.players().find(({ source }) => source.metadata);
    expect(player?.playing).toBe(true);
    return player;
  });
}

test("the script calls nothing that the device's engine lacks", () => {
  expect(missingCalls(readFileSync(process.env.ANDROID_SCRIPT, 'utf8'))).toEqual([]);
});

test.each(['phone', 'tv'])('the release script signs in, follows links and plays on a %s', async (form) => {
  const app = await startSignedIn(form);
  app.open('/settings');
  await until(() => expect(app.text()).toContain('Clear cache'));

  const isHdr = ({ MediaSources: [file] }) => file.MediaStreams.some((it) => it.VideoRangeType === 'HDR10');
  const film = await play(app, await firstId('Movie', form === 'tv' ? isHdr : undefined));
  // The film comes as it lies on the server: 4K, HDR10 and E-AC-3 for the TV.
  expect(film.source.contentType).toBe('progressive');
  expect(film.decodesSound).toBe(true);
  app.leave();
  await until(() => expect(film.playing).toBe(form === 'phone'));
  if (form === 'tv') app.key('playPause');
  else await until(() => app.press('Pause'));
  expect(film.playing).toBe(form === 'tv');
  expect(app.crashes).toEqual([]);
});

test('swept away and opened again, the app still has its film', async () => {
  const app = await startSignedIn('phone');
  const film = await play(app, await firstId('Movie'));
  app.reopen();
  expect(film.playing).toBe(false);
  await until(() => {
    if (!film.playing) app.press('Play');
    expect(film.playing).toBe(true);
  });
  expect(app.crashes).toEqual([]);
});

test('a TV plays what a phone sends it, and nobody finds it while it shows another app', async () => {
  const app = await startSignedIn('tv');
  const film = await firstId('Movie');
  const phone = await signedIn();
  const findTv = async () => {
    const tv = (await call('/Sessions', phone)).find(({ SupportsRemoteControl }) => SupportsRemoteControl);
    return tv?.Id;
  };
  const order = async (path) =>
    fetch(`${server.url}/Sessions/${await findTv()}/Playing${path}ApiKey=${phone}`, { method: 'POST' });
  await until(async () => expect(await findTv()).toBeTruthy());
  await order(`?playCommand=PlayNow&itemIds=${film}&`);
  const player = await until(() => {
    const found = app.players().find(({ source }) => source?.metadata);
    expect(found?.playing).toBe(true);
    return found;
  });
  await order('/Pause?');
  await until(() => expect(player.playing).toBe(false));
  app.leave();
  await until(async () => expect(await findTv()).toBeUndefined());
  expect(app.crashes).toEqual([]);
});

test('a held fast-forward key winds the film', async () => {
  const app = await startSignedIn('tv');
  const film = await play(app, await firstId('Movie', ({ UserData }) => !UserData.PlaybackPositionTicks));
  app.hold('fastForward');
  await until(() => expect(app.text()).toContain('×'));
  app.key('fastForward');
  await until(() => expect(film.currentTime).toBeGreaterThan(1));
  expect(app.text()).not.toContain('×');
});

test('the small window goes on to the next episode, and the server hears of it', async () => {
  const reports = async () => {
    const log = await (await fetch(`${server.url}/sandbox/requests`)).json();
    return log.filter(({ path }) => path === '/Sessions/Playing/Progress').length;
  };
  const moreThan = (count) => until(async () => expect(await reports()).toBeGreaterThan(count));
  const app = await startSignedIn('phone');
  const episode = await play(app, await firstId('Episode'));
  const before = await reports();
  app.leave(true);
  // One tells that the app was left, the next one comes by the clock.
  await moreThan(before);
  await moreThan(await reports());

  // A new player could not begin behind other apps: the same one goes on.
  const first = episode.source.uri;
  episode.end();
  await until(() => {
    expect(episode.playing).toBe(true);
    expect(episode.source.uri).not.toBe(first);
  });
  expect(app.shownPlayer()).toBe(episode.__expo_shared_object_id__);
});

test('a phone follows its group behind a dark screen', async () => {
  const app = await startSignedIn('phone');
  const friend = await openDevice(server.url, 'admin');
  await friend.post('/SyncPlay/New', { GroupName: 'Film night' });
  app.press('Together');
  await until(() => app.press('Join Film night'));
  await until(async () => expect(await friend.told()).toContain('UserJoined'));
  app.leave();
  expect(app.staysForOthers()).toBe(true);
  await friend.post('/SyncPlay/SetNewQueue', { PlayingQueue: [await firstId('Movie')] });
  const { Playlist } = (await friend.heard()).find(({ Data }) => Data.Type === 'PlayQueue').Data.Data;
  await friend.post('/SyncPlay/Ready', { When: new Date(), ...Playlist[0] });
  const film = await until(() => {
    const player = app.players().find(({ source }) => source?.metadata);
    expect(player?.playing).toBe(true);
    return player;
  });
  await friend.post('/SyncPlay/Pause');
  await until(() => expect(film.playing).toBe(false));
  // Paused players let the app sleep, but the group may go on at any time.
  await new Promise((done) => setTimeout(done, 1000));
  await friend.post('/SyncPlay/Unpause');
  await until(() => expect(film.playing).toBe(true));
  expect(app.crashes).toEqual([]);
});

test('a phone hosts its friends nearby, also behind a dark screen', async () => {
  const app = await startSignedIn('phone');
  const friend = app.nearby();
  app.open(`/item/${await firstId('Movie')}`);
  await until(() => app.press('Watch together'));
  await until(() => app.press(/^Start a session with/));
  await until(() => app.press(/^People near you/));
  await until(() => expect(app.text()).toContain('Who can find it'.toUpperCase()));
  app.press('Start');
  const film = await until(() => {
    const player = app.players().find(({ source }) => source?.metadata);
    expect(player?.playing).toBe(true);
    return player;
  });
  const hears = (wanted) => until(() => expect(friend.told).toContainEqual(expect.objectContaining(wanted)));
  friend.comeNear();
  friend.speak({ l: 'join', name: 'Ben', have: false });
  await until(() => app.press('View'));
  await until(() => app.press('Accept: Ben'));
  await hears({ l: 'accept' });
  friend.speak({ t: 'hello', name: 'Ben', have: [], memberId: 'ben', rooms: true, deltas: true });
  await hears({ t: 'welcome', you: 'ben' });
  app.leave();
  friend.speak({ t: 'control', action: 'pause' });
  await until(() => expect(film.playing).toBe(false));
  // Whoever hosts must stay awake, though nothing plays.
  await new Promise((done) => setTimeout(done, 1000));
  friend.speak({ t: 'buffering', buffering: false, local: false });
  friend.speak({ t: 'control', action: 'play' });
  await until(() => expect(film.playing).toBe(true));
  expect(app.crashes).toEqual([]);
});

test('music goes on from song to song behind a dark screen', async () => {
  const heard = async (kind) => {
    const log = await (await fetch(`${server.url}/sandbox/requests`)).json();
    return log.filter(({ path }) => path === `/Sessions/Playing${kind}`).length;
  };
  const app = await startSignedIn('phone');
  app.open(`/item/${await firstId('MusicAlbum')}`);
  const deck = await until(() => {
    const [first] = app.music().decks;
    // A page that isn't in front yet drops the press.
    if (!first) app.press('Play');
    expect(first?.playing).toBe(true);
    return first;
  });
  await until(async () => expect(await heard('')).toBe(1));
  app.leave();
  for (const song of [1, 2, 3]) {
    const title = app.music().shown;
    // It must be there before the song ends: nothing may have to be asked for then.
    await until(() => expect(deck.uris).toHaveLength(song + 1));
    app.music().end(0);
    await until(() => expect(app.music().shown).not.toBe(title));
    await until(async () => expect([await heard('/Stopped'), await heard('')]).toEqual([song, song + 1]));
  }
  app.music().emit('button', { name: 'pause' });
  expect(deck.playing).toBe(false);
  expect(app.crashes).toEqual([]);
});

test('songs are mixed on the beat behind a dark screen', async () => {
  const Ids = [];
  for (const name of ['Left Channel', 'Right Channel'])
    Ids.push(await firstId('Audio', ({ Album, IndexNumber }) => Album === name && IndexNumber === 1));
  const list = JSON.stringify({ Name: 'Both turntables', Ids, MediaType: 'Audio' });
  const { Id } = await call('/Playlists', await signedIn(), list);
  const app = await startSignedIn('phone');
  app.open('/settings');
  await until(() => app.press(/^Crossfade songs/));
  await until(() => app.press('12 s'));
  app.open(`/item/${Id}`);
  await until(() => {
    if (!app.music().decks[0]) app.press('Play');
    expect(app.music().decks[0]?.playing).toBe(true);
  });
  app.leave();
  const { decks } = app.music();
  // The next song stands ready, silent, as soon as this one is heard.
  await until(() => expect([decks[1]?.uris.length, decks[1]?.volume]).toEqual([1, 0]));
  const sounds = async () =>
    (await call('/sandbox/requests')).filter(({ path, status }) => /stream.wav/.test(path) && status === 200);
  await until(async () => expect(await sounds()).toHaveLength(2));
  // Nothing tells when the app has found the beats, and a mix that is found too late is none: so not for long.
  await until(() => {
    app.music().reach(0, 129.8);
    app.music().reach(0, 100);
    expect(decks[1].playing).toBe(true);
  });
  expect(decks[1].rate).toBeCloseTo(128 / 120, 2);
  await until(() => expect([decks[0].playing, decks[1].volume]).toEqual([false, 1]));
  expect(app.crashes).toEqual([]);
});

test.each([
  ['press', 'show({ onClick: fail, onPressIn: fail })', (app) => app.press('Go')],
  ['timer', 'show({ onClick() {} }); setTimeout(fail)', () => {}],
  ['event', 'show({ onClick() {} }); emitter.emit = fail', (app) => app.key('playPause')],
])('an error in a %s ends the app', async (_, code, act) => {
  const folder = mkdtempSync(join(tmpdir(), 'script-'));
  const script = join(folder, 'app.js');
  writeFileSync(
    script,
    `const fail = () => { throw new Error('broken'); };
    const emitter = {};
    const view = (currentProps) =>
      nativeFabricUIManager.createNode(1, 'View', 1, { accessibilityLabel: 'Go' }, { stateNode: { canonical: { currentProps } } });
    const show = (props) => nativeFabricUIManager.completeRoot(1, [view(props)]);
    RN$registerCallableModule('RCTDeviceEventEmitter', () => emitter);
    RN$registerCallableModule('AppRegistry', () => ({ runApplication() { ${code}; } }));`,
  );
  const app = startApp('phone', script);
  rmSync(folder, { recursive: true });
  act(app);
  await until(() => expect(app.crashes).toEqual([expect.stringContaining('broken')]));
  expect(() => app.press('Go')).toThrow('The app has ended');
});

test('an extension is added and learns what it was allowed to, its film plays, and no stranger speaks for its panel', async () => {
  const timber = await startSandbox({ name: 'Timber' });
  const app = await startSignedIn('phone');
  app.open('/extensions');
  await until(() => app.fill('Address', timber.url));
  await until(() => app.press('Add'));
  await until(() => expect(app.text()).toContain('Driftwood can act as you'));
  await until(() => app.press('Add'));
  await until(async () => {
    const log = await (await fetch(`${timber.url}/sandbox/requests`)).json();
    const shelves = log.find(({ path }) => path === '/driftwood/shelves');
    expect(shelves.headers).toMatchObject({ 'x-driftwood-user': 'family' });
    expect(shelves.token).toBeTruthy();
  });

  app.open('/ext/driftwood/entry/kelp?detail=videos/kelp');
  await until(() => {
    app.press('Play');
    const film = app.players().find(({ source }) => source.metadata);
    expect(film?.source).toMatchObject({
      uri: `${timber.url}/driftwood/files/kelp.mp4`,
      headers: { 'X-Driftwood-User': 'family' },
    });
  });

  app.open('/extension-panel?ext=driftwood&panel=desk');
  const ask = (id, url) => app.post({ quorvane: 1, id, method: 'getContext' }, url);
  await until(() => ask('stranger', 'http://127.0.0.1:1'));
  ask('desk', timber.url);
  await until(() => expect(app.scripts.join()).toContain('"id":"desk"'));
  expect(app.scripts.join()).not.toContain('stranger');
  expect(app.crashes).toEqual([]);
  await timber.close();
});
