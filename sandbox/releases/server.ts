import { createHash } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { Hono } from 'hono';
import { cors } from 'hono/cors';
import { Workbench } from '../workbench';

const SIZE = 3_000_000;
const NOTES = `# Quorvane 1.1.0

- **Films** begin in half the time
- A TV remembers where its remote was
- Songs of one album play without a gap
- Live TV finds channels by their number
- Subtitles keep their size
- Smaller things`;

const packageOf = (versionCode: number) => Buffer.alloc(SIZE, `Quorvane ${versionCode} `);

/** Slipway, where new versions of the app are published: packages for TVs, and scripts over the air. */
export const createReleases = () => {
  const bench = new Workbench();
  /** What a test or a developer says of the release, in place of the usual. */
  let feed: Record<string, unknown> = {};
  let script: Record<string, unknown> | null = null;
  const app = new Hono();
  app.use(cors());
  app.use(bench.watch as never);
  bench.routes(app, {
    reset: () => {
      feed = {};
      script = null;
    },
  });

  app.get('/quorvane/android-tv/latest.json', (c) => {
    const { versionCode = 110 } = feed;
    const file = packageOf(Number(versionCode));
    return c.json({
      versionName: '1.1.0',
      versionCode,
      url: `quorvane-${versionCode}.apk`,
      sha256: createHash('sha256').update(file).digest('hex'),
      size: file.length,
      notes: NOTES,
      pub_date: '2026-12-20T08:00:00Z',
      ...feed,
    });
  });
  app.get('/quorvane/android-tv/:name{quorvane-\\d+\\.apk}', (c) =>
    c.body(packageOf(Number(/\d+/.exec(c.req.param('name'))?.[0]))),
  );
  app.get('/script', (c) => c.json(script));
  app.get('/script.js', (c) => c.text('// The browser loads its own again.'));

  /** Members that take the place of the feed's own. */
  app.post('/sandbox/feed', async (c) => {
    feed = await c.req.json();
    return c.body(null, 204);
  });
  /** The manifest of a script over the air. */
  app.post('/sandbox/script', async (c) => {
    script = await c.req.json();
    return c.body(null, 204);
  });
  const upgrade = (_: IncomingMessage, socket: Duplex) => socket.destroy();
  return { fetch: app.fetch, upgrade, close() {} };
};
