import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type Context, Hono } from 'hono';
import { cors } from 'hono/cors';
import { stillOf } from '../art/still';
import { encoded } from '../art/store';
import { sendFile } from '../jellyfin/files';
import type { Art } from '../jellyfin/model';
import type { Call } from '../jellyfin/request';
import { cuesFor, vttText } from '../media/captions';
import { Reel } from '../media/film';
import { filmFile, type VirtualFile } from '../media/filmFile';
import { Workbench } from '../workbench';
import { driftwood, noticeboard } from './manifests';
import { PANEL, STRANGER } from './panel';
import { ARCHIVE, findVideo, VIDEOS, type Video } from './videos';

const PAGE = 100;
const TASK_MS = 8_000;
const FILE_SIZE = { width: 1280, height: 720 };
const STILL_SIZE = { width: 640, height: 360 };
const QUALITIES = ['720p', '1080p', '4K'];

type Wish = { item: string; name: string; why: string };

const artOf = ({ title, look, id }: Video): Art => ({
  style: 'film',
  look,
  seed: `driftwood ${id}`,
  title,
  has: ['Primary'],
});

/** Timber, a server of extensions: Driftwood, which uses all there is, and the older Noticeboard. */
export const createExtension = (address: () => string) => {
  const bench = new Workbench({ whole: true });
  let wishes: Wish[] = [];
  let saved = new Set<string>();
  let tasks = new Map<string, { title: string; since: number }>();
  /** When somebody first asked for a file that is still made. */
  let ordered = new Map<string, number>();
  /** How far each video was watched, from 0 to 1. */
  let seen = new Map<string, number>();
  let changes: Record<string, object> = {};
  const { now } = bench;

  const app = new Hono();
  app.use(cors());
  app.use(bench.watch as never);
  bench.routes(app, {
    reset: () => {
      wishes = [];
      saved = new Set();
      tasks = new Map();
      ordered = new Map();
      seen = new Map();
      changes = {};
    },
  });

  // Manifests. The address alone leads to Driftwood.

  const manifestOf = (id: 'driftwood' | 'noticeboard') => {
    const base = `${address()}/${id}`;
    return { ...(id === 'driftwood' ? driftwood(base) : noticeboard(base)), ...changes[id] };
  };
  /** Members that take the place of a manifest's own from now on, as after an update of the extension. */
  app.post('/sandbox/manifest/:id', async (c) => {
    const id = c.req.param('id');
    changes = { ...changes, [id]: { ...changes[id], ...(await c.req.json()) } };
    return c.body(null, 204);
  });
  for (const path of ['/quorvane-extension.json', '/driftwood/quorvane-extension.json'])
    app.get(path, (c) => c.json(manifestOf('driftwood')));
  app.get('/noticeboard/.well-known/quorvane-extension.json', (c) => c.json(manifestOf('noticeboard')));

  // Lists

  const progressOf = ({ id, progress = 0 }: Video) => seen.get(id) ?? progress;
  const entryOf = (video: Video) => {
    const { id, title, by, minutes, badge } = video;
    const progress = progressOf(video);
    return {
      id,
      title,
      subtitle: `${by} · ${minutes} min`,
      image: `art/${id}.jpg`,
      ...(progress && { progress }),
      ...(badge && { badge }),
      detail: `videos/${id}`,
      shareUrl: `https://video.example/${id}`,
      media: { id, duration: minutes * 60, playback: `streams/${id}`, download: `downloads/${id}` },
    };
  };
  const page = <T>(
    c: Context,
    all: readonly T[],
    entry: (one: T) => object,
    message = 'Nothing here yet.',
  ) => {
    const from = Number(c.req.query('cursor') ?? 0);
    const next = from + PAGE < all.length ? String(from + PAGE) : undefined;
    return c.json({ items: all.slice(from, from + PAGE).map(entry), next, message });
  };
  const site = new Hono();
  site.get('/feeds/:id', (c) => {
    switch (c.req.param('id')) {
      case 'begun':
        return page(c, VIDEOS.filter(progressOf), entryOf);
      case 'archive':
        return page(c, ARCHIVE, entryOf);
      case 'talks':
        return page(c, VIDEOS.slice(5), entryOf);
      case 'wishes':
        return c.json({
          items: wishes.map(({ item, why }) => ({
            id: item,
            itemId: item,
            subtitle: why,
            badge: 'Asked for',
          })),
          message: 'Nobody has asked for anything. “Ask for a better copy” stands in the menu of every film.',
          action: { title: 'Open the desk', panel: 'desk' },
        });
      case 'notices':
        return c.json({
          items: [
            { id: 'boat', title: 'The boat is back', subtitle: 'Film night on Friday', panel: 'board' },
            {
              id: 'door',
              title: 'Mind the blue door',
              subtitle: 'Wet paint',
              link: 'https://video.example/door',
            },
          ],
        });
      default:
        return page(c, VIDEOS, entryOf);
    }
  });
  site.get('/search', (c) => {
    const text = (c.req.query('query') ?? '').toLowerCase();
    const found = [...VIDEOS, ...ARCHIVE].filter(({ title, by }) =>
      `${title} ${by}`.toLowerCase().includes(text),
    );
    return page(c, found, entryOf, `Nothing goes by “${c.req.query('query')}”.`);
  });

  const missing = (c: Context) => c.json({ error: 'Driftwood does not know this title.' }, 404);
  site.get('/videos/:id', (c) => {
    const video = findVideo(c.req.param('id'));
    if (!video) return missing(c);
    const { id, by, minutes, text } = video;
    const progress = progressOf(video);
    return c.json({
      title: video.title,
      eyebrow: 'Short film',
      image: `art/${id}.jpg`,
      backdrop: `art/${id}.jpg`,
      description: text,
      shareUrl: `https://video.example/${id}`,
      lines: [`By ${by}`, `${minutes} minutes`],
      ...(progress && { progress }),
      media: entryOf(video).media,
      actions: [
        {
          id: 'save',
          title: 'Save',
          icon: 'bookmark',
          state: { on: saved.has(id), onTitle: 'Saved', onIcon: 'bookmark.fill' },
          request: { path: `videos/${id}/saved`, body: { on: '{{action.next}}' } },
        },
        {
          id: 'convert',
          title: 'Make it smaller',
          icon: 'arrow.down',
          request: { path: 'tasks', query: { title: `Smaller: ${video.title}` } },
        },
        {
          id: 'note',
          title: 'Write to the author',
          icon: 'quote.bubble',
          inputs: [{ key: 'text', title: `To ${by}`, type: 'text' }],
          request: { path: 'links', body: { text: '{{input.text}}' } },
        },
      ],
      sections: [
        { id: 'more', title: 'More by the sea', feed: 'feeds/new' },
        // A series has all its evenings below it.
        ...(video.badge
          ? [{ id: 'all', title: 'Every evening', layout: 'grid', feed: 'feeds/archive' }]
          : []),
      ],
    });
  });
  site.post('/videos/:id/saved', async (c) => {
    const id = c.req.param('id');
    const { on } = await c.req.json<{ on: boolean }>();
    if (on) saved.add(id);
    else saved.delete(id);
    return c.json({ toast: on ? 'Saved' : 'No longer saved', state: { on }, refresh: 'entry' });
  });

  // Actions, questions and tasks

  site.get('/qualities', (c) => c.json(c.req.query('for') === 'Series' ? QUALITIES.slice(0, 2) : QUALITIES));
  site.get('/shelves', (c) =>
    c.json({
      options: [{ value: 'films', label: 'Films' }, { value: 'series', label: 'Series' }, 'Elsewhere'],
    }),
  );
  site.post('/wishes', async (c) => {
    const wish = await c.req.json<Wish>();
    wishes = [wish, ...wishes.filter(({ item }) => item !== wish.item)];
    return c.json({ toast: { text: `${wish.name} is on the list.` }, refresh: 'item' });
  });
  site.delete('/wishes/:item', (c) => {
    wishes = wishes.filter(({ item }) => item !== c.req.param('item'));
    return c.body(null, 204);
  });
  site.post('/links', (c) => c.json({ toast: 'Driftwood has it.' }));
  site.post('/pins', (c) => c.body(null, 204));
  site.post('/tasks', (c) => {
    const id = String(tasks.size + 1);
    const title = c.req.query('title') ?? 'A task';
    tasks.set(id, { title, since: now() });
    return c.json({ task: { id, title, statusUrl: `tasks/${id}`, intervalSeconds: 1 } });
  });
  site.get('/tasks/:id', (c) => {
    const task = tasks.get(c.req.param('id'));
    if (!task) return c.json({ error: 'There is no such task.' }, 404);
    const progress = Math.min(1, (now() - task.since) / TASK_MS);
    if (progress < 0.1) return c.json({ state: 'queued' });
    if (progress === 1) return c.json({ state: 'done', toast: `${task.title}: found`, refresh: 'library' });
    return c.json({ state: 'running', progress, message: 'Looking around' });
  });

  // Films: streams, files, subtitles and reports

  site.get('/streams/:id', (c) => {
    const video = findVideo(c.req.param('id'));
    if (!video) return missing(c);
    const { id, minutes } = video;
    const next = VIDEOS[VIDEOS.indexOf(video) + 1];
    return c.json({
      stream: { url: `files/${id}.mp4`, type: 'file' },
      duration: minutes * 60,
      resume: progressOf(video) * minutes * 60,
      qualities: [{ id: 'small', label: 'Small', url: `files/${id}.mp4?size=small` }],
      subtitles: [{ id: 'en', label: 'English', language: 'en', url: `subtitles/${id}.vtt` }],
      segments: [
        { label: 'intro', start: 5, end: 20 },
        { label: 'thanks', start: minutes * 60 - 40, end: minutes * 60 - 5 },
      ],
      chapters: [
        { title: 'Opening', start: 0 },
        { title: 'By the water', start: minutes * 20 },
      ],
      ...(next && { next: entryOf(next) }),
      report: { path: 'reports', intervalSeconds: 5 },
    });
  });
  site.post('/reports', async (c) => {
    const { event, mediaId, position } = await c.req.json();
    const video = findVideo(mediaId);
    if (video) seen.set(mediaId, event === 'finished' ? 0 : position / (video.minutes * 60));
    return c.body(null, 204);
  });
  site.get('/subtitles/:file', (c) => {
    const video = findVideo(c.req.param('file').replace('.vtt', ''));
    if (!video) return missing(c);
    return c.body(vttText(cuesFor(`driftwood ${video.id}`, 'eng', video.minutes * 60, false)), 200, {
      'Content-Type': 'text/vtt; charset=utf-8',
    });
  });
  const open = new Map<string, VirtualFile>();
  site.get('/files/:file', (c) => {
    const video = findVideo(c.req.param('file').replace('.mp4', ''));
    if (!video) return missing(c);
    const reel = new Reel({ name: video.title, art: artOf(video), seconds: video.minutes * 60 }, FILE_SIZE);
    const file = open.get(video.id) ?? filmFile(reel, ['eng']);
    open.set(video.id, file);
    return sendFile(c as unknown as Call, file, 'video/mp4');
  });
  /** Small ones are there at once; a large one is made first. */
  site.get('/downloads/:id', (c) => {
    const video = findVideo(c.req.param('id'));
    if (!video) return missing(c);
    const { id } = video;
    const quality = c.req.query('quality');
    if (!quality)
      return c.json({
        image: `art/${id}.jpg`,
        options: ['Small', 'Large'].map((label) => ({
          id: label.toLowerCase(),
          label,
          download: `downloads/${id}?quality=${label}`,
        })),
      });
    const since = ordered.get(id) ?? now();
    ordered.set(id, since);
    const progress = (now() - since) / TASK_MS;
    if (quality === 'Large' && progress < 1) return c.json({ preparing: { progress, retryAfter: 2 } }, 202);
    return c.json({
      url: `files/${id}.mp4`,
      container: 'mp4',
      label: quality,
      subtitles: [{ label: 'English', language: 'en', url: `subtitles/${id}.vtt` }],
      image: `art/${id}.jpg`,
    });
  });

  site.get('/art/:file', async (c) => {
    const video = findVideo(c.req.param('file').replace('.jpg', ''));
    if (!video) return missing(c);
    const draw = () => stillOf(artOf(video), video.title, 0, STILL_SIZE);
    const picture = await encoded(`driftwood ${video.id}`, 'jpeg', 88, draw);
    return c.body(new Uint8Array(picture), 200, {
      'Content-Type': 'image/jpeg',
      'Cache-Control': 'public, max-age=86400',
    });
  });
  site.get('/panel', (c) => c.html(PANEL));
  site.get('/stranger', (c) => c.html(STRANGER));

  app.route('/driftwood', site);
  app.route('/noticeboard', site);

  return {
    fetch: app.fetch,
    upgrade: (_request: IncomingMessage, socket: Duplex) => socket.destroy(),
    close: () => {},
  };
};
