import { migrateChannelsFile } from './readers';
import { CHANNELS_SCHEMA_VERSION, type ChannelsFile, type IptvChannel } from './records';

// A list of 200,000 channels is 40 MB of JSON: written and read at once, it would hold up the screen. It is one JSON text
// with a line end here and there, where it can be cut.

const PER_LINE = 2000;

export function* channelsLines(providerId: string, channels: readonly IptvChannel[]): Generator<string> {
  const head = { schemaVersion: CHANNELS_SCHEMA_VERSION, providerId, savedAt: Date.now(), channels: [] };
  yield `${JSON.stringify(head).slice(0, -2)}\n`;
  for (let at = 0; at < channels.length; at += PER_LINE) {
    const line = JSON.stringify(channels.slice(at, at + PER_LINE)).slice(1, -1);
    yield at + PER_LINE < channels.length ? `${line},\n` : `${line}\n`;
  }
  yield ']}';
}

/** Null for a text that is damaged, of another provider or of a newer version. */
export async function readChannels(
  texts: AsyncIterable<string>,
  providerId: string,
): Promise<ChannelsFile | null> {
  let head: object | null = null;
  let file: ChannelsFile | null = null;
  let rest = '';
  try {
    for await (const text of texts) {
      const lines = text.split('\n');
      lines[0] = rest + lines[0];
      rest = lines.pop() ?? '';
      for (const line of lines) {
        const part = head ? { ...head, channels: JSON.parse(`[${line.replace(/,$/, '')}]`) } : null;
        head ??= JSON.parse(`${line}]}`) as object;
        const read = migrateChannelsFile(part ?? head, providerId);
        if (!read) return null;
        file ??= read;
        for (const channel of part ? read.channels : []) file.channels.push(channel);
      }
    }
    if (!head) return migrateChannelsFile(JSON.parse(rest), providerId);
    return rest === ']}' ? file : null;
  } catch {
    return null;
  }
}
