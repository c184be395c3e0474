import { LogReader } from '@/admin/logs/logReader';
import { type Row, timed } from './row';

const MB = 1_000_000;

/** A long log as the server sends it, stored by the browser. */
function storedLog() {
  const hour = Array.from(
    { length: 30_000 },
    (_, at) =>
      `[2031-03-01 18:00:01.240 +00:00] [${at % 200 ? 'INF' : 'ERR'}] [12] Emby.Server.Tasks: Line ${at} is done\n`,
  ).join('');
  const log = new Blob(Array.from({ length: Math.ceil((100 * MB) / hour.length) }, () => hour));
  return {
    size: log.size,
    isCut: false,
    read: async (at: number, length: number) =>
      new Uint8Array(await log.slice(at, at + length).arrayBuffer()),
    close() {},
  };
}

export async function measure(): Promise<Row[]> {
  const log = storedLog();
  const reading = await timed(async () => {
    for (let at = 0; at < log.size; at += 262_144) await log.read(at, 262_144);
  });
  const reader = new LogReader(async () => log);
  const first = await timed(() => reader.load());
  const whole = await timed(() => reader.load(true));
  const search = await timed(async () => {
    // Nothing is found, so it goes through all of the log.
    reader.search('in no line at all');
    await new Promise<void>((done) => {
      const stop = reader.subscribe(() => {
        if (reader.state().isSearching) return;
        stop();
        done();
      });
    });
  });
  const times = (ms: number) => `${(ms / reading).toFixed(1)} times reading its bytes`;
  return [
    { name: 'a log of 100 MB, its first lines', value: Math.round(first), unit: 'ms', note: '' },
    { name: 'all of its lines', value: Math.round(whole), unit: 'ms', note: times(whole) },
    { name: 'a search in all of it', value: Math.round(search), unit: 'ms', note: times(search) },
  ];
}
