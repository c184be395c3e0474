import { foldText } from '../fold';
import { asProviderChannel, type ProviderChannel } from '../merged';
import { guideIdFor } from '../nowNext';
import type { GuideNames, IptvChannel, SlicedProgramme } from '../records';

/** Programmes that start this far ahead are found, too. */
export const ON_NOW_AHEAD_MS = 3_600_000;
export const PROGRAMME_SEARCH_LIMIT = 50;
const MIN_LETTERS = 2;
/** So many channels are looked at between two pauses. */
const STEP = 2000;

export type ProgrammeHit = {
  key: string;
  providerId: string;
  title: string;
  start: number;
  stop: number;
  onNow: boolean;
  /** Those that show it; never empty. */
  channels: readonly IptvChannel[];
};

/** One provider's programmes, and its channels by their guide ids. */
export type ProgrammeSource = {
  providerId: string;
  programmes: readonly SlicedProgramme[];
  channels: ReadonlyMap<string, readonly IptvChannel[]>;
};

export async function channelsByGuideId(
  channels: readonly IptvChannel[],
  names: GuideNames | undefined,
  pause: () => Promise<unknown>,
): Promise<Map<string, IptvChannel[]>> {
  const byId = new Map<string, IptvChannel[]>();
  for (const [at, channel] of channels.entries()) {
    if (at % STEP === STEP - 1) await pause();
    const id = guideIdFor(channel, names);
    const list = id && byId.get(id);
    if (list) list.push(channel);
    else if (id) byId.set(id, [channel]);
  }
  return byId;
}

export const isProgrammeQuery = (query: string): boolean => foldText(query).length >= MIN_LETTERS;

/** What is on now comes first. Sources are in the order of the providers. */
export function searchProgrammes(
  sources: readonly ProgrammeSource[],
  query: string,
  now: number,
  limit = PROGRAMME_SEARCH_LIMIT,
): ProgrammeHit[] {
  if (!isProgrammeQuery(query)) return [];
  const words = foldText(query).split(' ');
  const hits: ProgrammeHit[] = [];
  for (const { providerId, programmes, channels: byId } of sources)
    for (const { guideId, start, stop, title, folded } of programmes) {
      if (stop <= now || start > now + ON_NOW_AHEAD_MS) continue;
      if (!words.every((word) => folded.includes(word))) continue;
      const channels = byId.get(guideId);
      if (!channels?.length) continue;
      const key = `${providerId}:${guideId}:${start}`;
      hits.push({ key, providerId, title, start, stop, onNow: start <= now, channels });
    }
  const place = new Map(sources.map(({ providerId }, at) => [providerId, at]));
  const placeOf = ({ providerId }: ProgrammeHit) => place.get(providerId) ?? 0;
  return hits
    .sort(
      (a, b) =>
        Number(b.onNow) - Number(a.onNow) ||
        a.start - b.start ||
        placeOf(a) - placeOf(b) ||
        (a.title < b.title ? -1 : Number(a.title > b.title)),
    )
    .slice(0, limit);
}

/** Zapping goes from hit to hit. */
export function programmePlayList(hits: readonly ProgrammeHit[]): ProviderChannel[] {
  const entries = new Map<string, ProviderChannel>();
  for (const { providerId, channels } of hits) {
    const entry = channels[0] && asProviderChannel(providerId, channels[0]);
    if (entry && !entries.has(entry.key)) entries.set(entry.key, entry);
  }
  return [...entries.values()];
}
