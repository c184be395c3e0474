import { migrateChannelsFile } from './readers';
import { CHANNELS_SCHEMA_VERSION, type ChannelsFile, type IptvChannel } from './records';

// A list of 200,000 channels is 30 MB of JSON: written and read at once, it would hold up the screen. It is one JSON
// text with a line end here and there, where it can be cut.

const PER_LINE = 2000;
type Pause = () => Promise<void>;

export async function channelsText(
  providerId: string,
  channels: readonly IptvChannel[],
  pause: Pause,
): Promise<string> {
  const head = { schemaVersion: CHANNELS_SCHEMA_VERSION, providerId, savedAt: Date.now(), channels: [] };
  const lines = [JSON.stringify(head).slice(0, -2)];
  for (let at = 0; at < channels.length; at += PER_LINE) {
    await pause();
    const line = JSON.stringify(channels.slice(at, at + PER_LINE)).slice(1, -1);
    lines.push(at + PER_LINE < channels.length ? `${line},` : line);
  }
  return [...lines, ']}'].join('\n');
}

/** Null for a text that is damaged, of another provider or of a newer version. */
export async function readChannelsText(
  text: string,
  providerId: string,
  pause: Pause,
): Promise<ChannelsFile | null> {
  try {
    const lines = text.split('\n');
    if (lines.length < 3 || lines.at(-1) !== ']}') return migrateChannelsFile(JSON.parse(text), providerId);
    const file = JSON.parse(`${lines[0]}]}`);
    for (const line of lines.slice(1, -1)) {
      for (const channel of JSON.parse(`[${line.replace(/,$/, '')}]`)) file.channels.push(channel);
      await pause();
    }
    return migrateChannelsFile(file, providerId);
  } catch {
    return null;
  }
}
