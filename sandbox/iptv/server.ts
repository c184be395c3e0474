import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import type { ImageType } from '@jellyfin/sdk/lib/generated-client/models';
import { type Context, Hono } from 'hono';
import { cors } from 'hono/cors';
import { paint } from '../art/picture';
import { stillOf } from '../art/still';
import { encoded } from '../art/store';
import { sendFile } from '../jellyfin/files';
import type { Art } from '../jellyfin/model';
import type { Call } from '../jellyfin/request';
import { Reel } from '../media/film';
import { filmFile, type VirtualFile } from '../media/filmFile';
import type { Size } from '../seed/build';
import { Workbench } from '../workbench';
import { type Account, accountFor } from './accounts';
import { Lineup } from './channels';
import { Catalogue, type Film, type Series } from './films';
import { type Door, guide, playlist, streamOf } from './listings';
import { paintLogo } from './logos';
import * as api from './playerApi';
import { sloppyGuide, sloppyPlaylist, sloppyStreams } from './sloppy';
import { endlessStream, hlsPiece, hlsPlaylist } from './streams';

const MPEG_TS = { 'Content-Type': 'video/mp2t' };
const M3U = { 'Content-Type': 'audio/x-mpegurl; charset=utf-8' };
const XML = { 'Content-Type': 'text/xml; charset=utf-8' };
const FILM_SIZE = { width: 1280, height: 720 };

const artOf = (kind: 'film' | 'series', { name, look }: Film | Series): Art => ({
  style: kind,
  look,
  seed: `aerial ${name}`,
  title: name,
  has: ['Primary', 'Backdrop'],
});

/** Aerial, an IPTV provider: a player API, a playlist, a guide, and channels, films and series that play. */
export const createProvider = (size: Size, address: () => string) => {
  const lineup = new Lineup(size);
  const catalogue = new Catalogue(size);
  const bench = new Workbench();
  /** Channels that play, by account. */
  const watching = new Map<string, number>();
  const inUse = ({ username, taken = 0 }: Account) => taken + (watching.get(username) ?? 0);
  const watch = (account: Account, by: 1 | -1) =>
    watching.set(account.username, (watching.get(account.username) ?? 0) + by);
  const { now } = bench;

  const app = new Hono();
  app.use(cors());
  app.use(bench.watch as never);
  bench.routes(app);
  const doorOf = ({ username, password }: Account): Door => ({ url: address(), username, password });
  const ownDoor = (): Door => ({ url: address(), username: 'aerial', password: 'aerial' });

  // The player API

  const list = (c: Context, entries: Iterable<object>) => {
    const texts = (function* () {
      let mark = '[';
      for (const entry of entries) {
        yield mark + JSON.stringify(entry);
        mark = ',';
      }
      yield mark === '[' ? '[]' : ']';
    })();
    return c.body(streamOf(texts), 200, { 'Content-Type': 'application/json' });
  };

  app.get('/player_api.php', (c) => {
    const { username, password, action, category_id: category = null, ...query } = c.req.query();
    const account = accountFor(username, password);
    if (!account) return c.json({ user_info: { auth: 0 } });
    const door = doorOf(account);
    const active = inUse(account);
    if (!action || account.status !== 'Active') return c.json(api.signIn(account, door, active, now()));
    switch (action) {
      case 'get_live_categories':
        return c.json(api.liveCategories(lineup));
      case 'get_live_streams':
        return list(c, api.liveStreams(lineup, door));
      case 'get_short_epg':
        return c.json(api.shortGuide(lineup, Number(query.stream_id), Number(query.limit ?? 4), now()));
      case 'get_vod_categories':
        return c.json(api.categories(catalogue, [...catalogue.films()]));
      case 'get_series_categories':
        return c.json(api.categories(catalogue, catalogue.series));
      case 'get_vod_streams':
        return list(c, api.filmEntries(catalogue, door, category));
      case 'get_series':
        return c.json(api.seriesEntries(catalogue, door, category));
      case 'get_vod_info': {
        const film = catalogue.film(Number(query.vod_id));
        return c.json(film ? api.filmDetails(catalogue, door, film) : { info: [] });
      }
      case 'get_series_info': {
        const series = catalogue.series.find(({ id }) => id === Number(query.series_id));
        return c.json(series ? api.seriesDetails(catalogue, door, series) : { info: [], episodes: [] });
      }
      default:
        return c.json([]);
    }
  });

  // Playlists and guides

  app.get('/tv.m3u', (c) => c.body(streamOf(playlist(lineup, catalogue, ownDoor())), 200, M3U));
  const guideOf = (c: Context) => c.body(streamOf(guide(lineup, now())), 200, XML);
  app.get('/guide.xml', guideOf);
  app.get('/xmltv.php', (c) =>
    accountFor(c.req.query('username'), c.req.query('password')) ? guideOf(c) : c.body(null, 403),
  );
  app.get('/guide.xml.gz', (c) => {
    const packed = streamOf(guide(lineup, now())).pipeThrough(new CompressionStream('gzip') as never);
    return c.body(packed as ReadableStream, 200, { 'Content-Type': 'application/octet-stream' });
  });

  app.get('/sloppy/tv.m3u', (c) => c.body(streamOf(sloppyPlaylist(lineup, ownDoor())), 200, M3U));
  /** In the encoding of old Windows machines, whatever the header says. */
  app.get('/sloppy/latin.m3u', (c) => {
    const text = [...playlist(lineup, catalogue, ownDoor())].join('');
    return c.body(new Uint8Array(Buffer.from(text, 'latin1')), 200, M3U);
  });
  app.get('/sloppy/guide.xml', (c) => c.body(streamOf(sloppyGuide(lineup, now())), 200, XML));
  app.get('/sloppy/player_api.php', (c) => {
    const action = c.req.query('action');
    if (!action) return c.json({ user_info: { auth: ' 1 ', status: ' ACTIVE ' } });
    return c.json(action === 'get_live_streams' ? sloppyStreams(lineup) : { error: 'no such thing' });
  });
  /** A playlist address that is in truth a channel, and one whose sender falls asleep. */
  app.get('/sloppy/endless.m3u', (c) => {
    const noise = new Uint8Array(PIECE_BYTES).fill(120);
    return c.body(new ReadableStream({ pull: (controller) => controller.enqueue(noise) }), 200, M3U);
  });
  app.get('/sloppy/asleep.m3u', (c) => {
    const start = new TextEncoder().encode('#EXTM3U\n#EXTINF:-1,First\nhttp://localhost/1.ts\n');
    return c.body(new ReadableStream({ start: (controller) => controller.enqueue(start) }), 200, M3U);
  });

  // Channels, films and episodes

  const viewer = (c: Context): Account | null => {
    const account = accountFor(c.req.param('username'), c.req.param('password'));
    return account?.status === 'Active' && inUse(account) < account.connections ? account : null;
  };
  app.get('/live/:username/:password/:file', (c) => {
    const [id, ext] = c.req.param('file').split('.');
    const channel = lineup.channel(Number(id));
    const account = viewer(c);
    if (!account) return c.body(null, 403);
    if (!channel) return c.body(null, 404);
    if (ext === 'm3u8')
      return c.body(hlsPlaylist(channel, now()), 200, { 'Content-Type': 'application/vnd.apple.mpegurl' });
    watch(account, 1);
    const end = () => setTimeout(() => watch(account, -1), account.lingersMs ?? 0);
    return c.body(endlessStream(channel, now, end), 200, MPEG_TS);
  });
  app.get('/hls/:channel/:file{\\d+\\.ts}', (c) => {
    const channel = lineup.channel(Number(c.req.param('channel')));
    return channel
      ? c.body(new Uint8Array(hlsPiece(channel, Number.parseInt(c.req.param('file'), 10))), 200, MPEG_TS)
      : c.body(null, 404);
  });

  const open = new Map<string, VirtualFile>();
  const send = (c: Context, name: string, art: Art, minutes: number) => {
    if (!viewer(c)) return c.body(null, 403);
    const file =
      open.get(name) ?? filmFile(new Reel({ name, art, seconds: minutes * 60 }, FILM_SIZE), ['eng']);
    open.set(name, file);
    const type = c.req.path.endsWith('mkv') ? 'video/x-matroska' : 'video/mp4';
    return sendFile(c as unknown as Call, file, type);
  };
  app.get('/movie/:username/:password/:file', (c) => {
    const film = catalogue.film(Number.parseInt(c.req.param('file'), 10));
    return film ? send(c, film.name, artOf('film', film), film.minutes) : c.body(null, 404);
  });
  app.get('/series/:username/:password/:file', (c) => {
    const found = catalogue.episode(Number.parseInt(c.req.param('file'), 10));
    if (!found) return c.body(null, 404);
    const { series, episode } = found;
    const art = { ...artOf('series', series), seed: `aerial ${series.name} ${episode.id}` };
    return send(c, `${series.name} · ${episode.title}`, art, episode.minutes);
  });

  // Pictures

  const picture = async (
    c: Context,
    key: string,
    format: 'png' | 'jpeg',
    draw: Parameters<typeof encoded>[3],
  ) =>
    c.body(new Uint8Array(await encoded(`aerial ${key}`, format, 88, draw)), 200, {
      'Content-Type': `image/${format}`,
      'Cache-Control': 'public, max-age=86400',
    });
  app.get('/logos/:file{.+\\.png}', (c) => {
    const name = c.req.param('file').slice(0, -4);
    return picture(c, `logo ${name}`, 'png', () => paintLogo(name, 416));
  });
  app.get('/art/:kind/:id/:file', (c) => {
    const kind = c.req.param('kind') === 'series' ? 'series' : 'film';
    const id = Number(c.req.param('id'));
    const title = kind === 'film' ? catalogue.film(id) : catalogue.series.find((one) => one.id === id);
    if (!title) return c.body(null, 404);
    const [type = 'Primary', shot] = c.req.param('file').slice(0, -4).split('-');
    const art = artOf(kind, title);
    return picture(c, `${kind} ${id} ${type} ${shot}`, 'jpeg', () =>
      type === 'Chapter'
        ? stillOf(art, title.name, Number(shot), { width: 640, height: 360 })
        : paint(art, type as ImageType, type === 'Backdrop' ? 1280 : 500),
    );
  });

  return {
    fetch: app.fetch,
    upgrade: (_request: IncomingMessage, socket: Duplex) => socket.destroy(),
    close: () => {},
  };
};

const PIECE_BYTES = 65_536;
