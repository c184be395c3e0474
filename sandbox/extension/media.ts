/*
 * Serves what a player needs for a video: the stream's description, the film file, subtitles,
 * downloads and a picture. The stream answer points to the other routes by relative address, and
 * the player's reports come back to memory.seen. Films and pictures are generated from the video's
 * own data, with a seed made from its id, so nothing has to lie on disk under these names. An id
 * that findVideo does not know ends in the answer of missing.
 */
import type { Hono } from 'hono';
import { stillOf } from '../art/still';
import { encoded } from '../art/store';
import { sendFile } from '../jellyfin/files';
import type { Art } from '../jellyfin/model';
import type { Call } from '../jellyfin/request';
import { cuesFor, vttText } from '../media/captions';
import { Reel } from '../media/film';
import { filmFile, type VirtualFile } from '../media/filmFile';
import { type Memory, missing, TASK_MS } from './memory';
import { findVideo, VIDEOS, type Video } from './videos';

const FILE_SIZE = { width: 1280, height: 720 };
const STILL_SIZE = { width: 640, height: 360 };

/**
 * The seed rests on the id alone, so a new title does not change the seed.
 */
const artOf = ({ title, look, id }: Video): Art => ({
  style: 'film',
  look,
  seed: `driftwood ${id}`,
  title,
  has: ['Primary'],
});

/** Streams, files, subtitles and pictures, and the reports of who watches. */
export function addMedia(site: Hono, memory: Memory): void {
  const { entryOf, progressOf } = memory;
  site.get('/streams/:id', (c) => {
    const video = findVideo(c.req.param('id'));
    if (!video) return missing(c);
    const { id, minutes } = video;
    // Past the end of the list this is undefined, and the spread below then leaves next out.
    const next = VIDEOS[VIDEOS.indexOf(video) + 1];
    // Times are in seconds, so minutes * 20 is a third of the way through.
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
    // Kept as a share of the length, not in seconds: 150 seconds of a 10 minute film is 0.25. A
    // finished film goes back to 0 and starts afresh.
    if (video) memory.seen.set(mediaId, event === 'finished' ? 0 : position / (video.minutes * 60));
    return c.body(null, 204);
  });
  site.get('/subtitles/:file', (c) => {
    const video = findVideo(c.req.param('file').replace('.vtt', ''));
    if (!video) return missing(c);
    return c.body(vttText(cuesFor(`driftwood ${video.id}`, 'eng', video.minutes * 60, false)), 200, {
      'Content-Type': 'text/vtt; charset=utf-8',
    });
  });
  // Keeps one file for each video, so later requests for it read the same one.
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
    // The first call names no quality and gets the choices; each choice leads back here with one.
    if (!quality)
      return c.json({
        image: `art/${id}.jpg`,
        options: ['Small', 'Large'].map((label) => ({
          id: label.toLowerCase(),
          label,
          download: `downloads/${id}?quality=${label}`,
        })),
      });
    // The first order starts the clock and later calls keep that time, so asking again does not
    // begin the wait anew.
    const since = memory.ordered.get(id) ?? memory.now();
    memory.ordered.set(id, since);
    const progress = (memory.now() - since) / TASK_MS;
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
    // The key names neither shot nor size, as both are fixed here; varying either would need a key
    // that tells them apart. Shot 0 keeps the video's own place and light.
    const picture = await encoded(`driftwood ${video.id}`, 'jpeg', 88, draw);
    return c.body(new Uint8Array(picture), 200, {
      'Content-Type': 'image/jpeg',
      'Cache-Control': 'public, max-age=86400',
    });
  });
}
