import { linesOf, partsOf } from './longFiles';
import { migrateChannelsFile } from './readers';
import { CHANNELS_SCHEMA_VERSION, type IptvChannel } from './records';
import { M3uSplitter } from './vod/m3uTitles';
import type { M3uVod } from './vod/records';

export const channelsLines = (providerId: string, channels: readonly IptvChannel[]): Generator<string> =>
  linesOf({ schemaVersion: CHANNELS_SCHEMA_VERSION, providerId, savedAt: Date.now() }, 'channels', channels);

export type SavedList = { live: readonly IptvChannel[]; vod: M3uVod | null; savedAt: number };

/**
 * Null for a text that is damaged, empty, of another provider or of a newer version. `begun` gets the list as soon as
 * its first channels are there: it goes on growing until the end. What it returns is waited for.
 */
export async function readChannels(
  texts: AsyncIterable<string>,
  providerId: string,
  begun: (live: readonly IptvChannel[]) => unknown = () => {},
): Promise<SavedList | null> {
  const splitter = new M3uSplitter();
  let savedAt = 0;
  try {
    for await (const part of partsOf(texts)) {
      const file = migrateChannelsFile(part, providerId);
      if (!file) return null;
      savedAt = file.savedAt;
      const isFirst = !splitter.live.length;
      splitter.add(file.channels);
      if (isFirst && splitter.live.length) await begun(splitter.live);
    }
  } catch {
    return null;
  }
  const live = splitter.live.slice();
  const vod = splitter.vod();
  return live.length || vod ? { live, vod, savedAt } : null;
}

/** One channel of a saved list, without reading the others: of a long one only the text is gone through. */
export async function findSavedChannel(
  texts: AsyncIterable<string>,
  providerId: string,
  id: string,
): Promise<IptvChannel | undefined> {
  const sign = `"id":${JSON.stringify(id)}`;
  let head = '';
  let line = '';
  try {
    for await (const text of texts) {
      const lines = (line + text).split('\n');
      line = lines.pop() ?? '';
      head ||= lines.shift() ?? '';
      const found = lines.find((one) => one.includes(sign));
      if (!found) continue;
      const file = migrateChannelsFile(JSON.parse(`${head}${found.replace(/,$/, '')}]}`), providerId);
      return file?.channels.find((channel) => channel.id === id);
    }
  } catch {
    // The whole list is read instead.
  }
}
