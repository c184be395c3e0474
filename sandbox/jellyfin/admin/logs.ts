import { Readable } from 'node:stream';
import { createGzip } from 'node:zlib';
import { dateText, md5 } from '../ids';
import type { Item } from '../model';
import { answer, type Call, refuse } from '../request';
import type { Routes } from '../routes';
import type { ServerState } from '../state';
import { needed } from './forms';
import { conversionText, type Level, logLine, pastDay } from './logText';

type LogFile = { name: string; at: number; size: () => number; read: () => Iterable<string> };

const DAY = 24 * 3600_000;
const dayOf = (at: number) => new Date(at).toISOString().slice(0, 10);
const fileOf = (name: string, at: number, text: string): LogFile => ({
  name,
  at,
  size: () => Buffer.byteLength(text),
  read: () => [text],
});

/** The server's log files: what happened today, a day before it, and one for each film that was converted. */
export class Logs {
  #lines: string[] = [];
  #size = 0;
  #changed = 0;
  #others: LogFile[] = [];
  #converted = new Set<string>();

  constructor(readonly state: ServerState) {}

  reset() {
    const now = this.state.now();
    this.#lines = [];
    this.#size = 0;
    this.#converted.clear();
    // With a large library the day before was a busy one: 100 MB.
    const before = pastDay(dayOf(now - DAY), this.state.options.size === 'large' ? 30_000 : 150);
    const midnight = Date.parse(dayOf(now));
    const name = `log_${dayOf(now - DAY).replace(/-/g, '')}.log`;
    this.#others = [{ name, at: midnight - 1200, ...before }];
    this.write('INF', 'Main', 'Jellyfin version: "10.11.11"');
    this.write('INF', 'Main', 'Startup complete 0:00:03.5471283');
  }

  write(level: Level, source: string, text: string) {
    this.#changed = this.state.now();
    const line = logLine(this.#changed, level, 7 + (this.#lines.length % 40), source, text);
    this.#lines.push(line);
    this.#size += Buffer.byteLength(line);
  }

  refused(method: string, path: string) {
    const text = `Error processing request. URL "${method}" "${path}".`;
    this.write('ERR', 'Jellyfin.Api.Middleware.ExceptionMiddleware', text);
  }

  /** A film that is converted gets a log of its own, once for each time it is played. */
  converts({ id, name }: Item, playSessionId = id) {
    if (this.#converted.has(playSessionId)) return;
    this.#converted.add(playSessionId);
    const now = this.state.now();
    const time = new Date(now).toISOString().slice(0, 19).replace('T', '_').replace(/:/g, '-');
    const text = conversionText(id, name, `/media/films/${name}/${name}.mkv`);
    this.#others.push(
      fileOf(`FFmpeg.Transcode-${time}_${id}_${md5(playSessionId).slice(0, 8)}.log`, now, text),
    );
  }

  #files(): LogFile[] {
    const today = {
      name: `log_${dayOf(this.state.now()).replace(/-/g, '')}.log`,
      at: this.#changed,
      size: () => this.#size,
      read: () => [this.#lines.join('')],
    };
    return [today, ...this.#others].sort((a, b) => b.at - a.at);
  }

  routes(routes: Routes) {
    routes.get('/System/Logs', (c) =>
      answer(
        c,
        this.#files().map(({ name, at, size }) => ({
          DateCreated: dateText(at),
          DateModified: dateText(at),
          Size: size(),
          Name: name,
        })),
      ),
    );
    routes.get('/System/Logs/Log', (c) => {
      const name = needed(c, 'name').toLowerCase();
      const file = this.#files().find((one) => one.name.toLowerCase() === name);
      return file ? send(c, file) : refuse(404, { json: 'Log file not found.' });
    });
  }
}

const streamOf = (text: Readable) => Readable.toWeb(text) as ReadableStream<Uint8Array>;

/** Always the whole file, whatever part was asked for; its length is told only when it isn't packed. */
const send = (c: Call, file: LogFile) => {
  const text = Readable.from(file.read(), { objectMode: false });
  const headers = { 'Content-Type': 'text/plain; charset=utf-8', Vary: 'Accept-Encoding' };
  if (!/\bgzip\b/.test(c.req.header('Accept-Encoding') ?? ''))
    return c.body(streamOf(text), 200, { ...headers, 'Content-Length': String(file.size()) });
  return c.body(streamOf(text.pipe(createGzip())), 200, { ...headers, 'Content-Encoding': 'gzip' });
};
