import {
  dictionary,
  GUIDE_SCHEMA_VERSION,
  type GuideNames,
  type IptvChannel,
  type IptvGuide,
  type Programme,
  type ProgrammeSlice,
} from './records';
import { iptvState, providerById } from './store';

// What is on now, and what comes next.

export type NowNext = { now: Programme | null; next: Programme | null };
type GuideChannel = Pick<IptvChannel, 'id' | 'name' | 'epgId'>;

export const EMPTY_NOW_NEXT: NowNext = { now: null, next: null };
export const EMPTY_GUIDE: IptvGuide = {
  schemaVersion: GUIDE_SCHEMA_VERSION,
  from: 0,
  to: 0,
  channels: dictionary(),
};

export const guideName = (name: string): string => name.trim().toLowerCase();

export const guideIdFor = ({ epgId, name }: GuideChannel, names?: GuideNames): string | null =>
  epgId || names?.[guideName(name)] || null;

function nowNext(programmes: readonly Programme[] | undefined, time: number): NowNext {
  let now: Programme | null = null;
  let next: Programme | null = null;
  for (const programme of programmes ?? []) {
    if (programme.start > time) next = next && next.start <= programme.start ? next : programme;
    else if (programme.stop > time) now = programme;
  }
  return now || next ? { now, next } : EMPTY_NOW_NEXT;
}

/** The programmes of each guide id in a slice of the programme index. */
const sliced = new WeakMap<ProgrammeSlice, Map<string, Programme[]>>();
function programmesIn(slice: ProgrammeSlice, guideId: string): Programme[] | undefined {
  let byId = sliced.get(slice);
  if (!byId) {
    byId = new Map();
    for (const programme of slice.programmes) {
      const list = byId.get(programme.guideId);
      if (list) list.push(programme);
      else byId.set(programme.guideId, [programme]);
    }
    sliced.set(slice, byId);
  }
  return byId.get(guideId);
}

/** Where the few programmes of a guide end, the programme index knows how it goes on. */
export function nowNextOf(providerId: string, channel: GuideChannel, time: number): NowNext {
  const { guides, guideNames, programmeSlices } = iptvState();
  const isXtream = providerById(providerId)?.kind === 'xtream';
  const guideId = isXtream ? channel.id : guideIdFor(channel, guideNames[providerId]);
  if (!guideId) return EMPTY_NOW_NEXT;
  const told = nowNext(guides[providerId]?.channels[guideId], time);
  const slice = programmeSlices[providerId];
  if (told.next || isXtream || !slice) return told;
  const further = nowNext(programmesIn(slice, guideId), time);
  return told.now ? { now: told.now, next: further.next } : further;
}

// Guides that grow channel by channel

export function withProgrammes(
  guide: IptvGuide,
  guideId: string,
  programmes: readonly Programme[],
): IptvGuide {
  const channels = dictionary(guide.channels, { [guideId]: programmes });
  const [first] = programmes;
  const last = programmes.at(-1);
  if (!first || !last) return { ...guide, channels };
  return {
    schemaVersion: GUIDE_SCHEMA_VERSION,
    from: guide.from ? Math.min(guide.from, first.start) : first.start,
    to: Math.max(guide.to, last.stop),
    channels,
  };
}

/** An empty list is one that the provider doesn't have: asking again would not help. */
export function isStale({ channels }: IptvGuide, guideId: string, time: number): boolean {
  const programmes = channels[guideId];
  return !programmes || (programmes.length > 0 && !programmes.some(({ stop }) => stop > time));
}
