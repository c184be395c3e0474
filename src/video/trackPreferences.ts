/*
 * Remembers which embedded audio and subtitle tracks the user picked and works out which to switch
 * to for a title. rememberChoice stores a pick under its title and learns a language from it;
 * chooseTracks tries the title's own pick first, then the learned language. Updates return a
 * record and leave the given one unchanged, so a change lasts only once saveTrackPrefs has it. The
 * record belongs to the signed-in account and is held in one module-level cache.
 */
import { type Session, useSessionStore } from '@/accounts/session';
import { isObject } from '@/basics/guards';
import type { EmbeddedTrack, EmbeddedTracks } from '@/playback/store';
import { keep, kept } from '@/settings/keep';
import { baseLanguage } from './languages';

// The embedded tracks that the user picked, for titles whose provider knows nothing of the user.

export type TrackPick = {
  language: string | null;
  title: string | null;
  codec: string | null;
  forced: boolean;
};

/** `at`: when the user last picked a track here, in ms since the epoch. */
type TitleChoice = { at: number; audio?: TrackPick; subtitle?: TrackPick | 'off' };

/** The languages are learned from the picks. */
export type TrackPrefs = {
  version: 1;
  audioLanguage: string | null;
  /**
   * A base language code, 'off' once the user turned subtitles off, or null while nothing is
   * learned; chooseSubtitle treats the three differently.
   */
  subtitleLanguage: string | null;
  titles: Record<string, TitleChoice>;
};

export const EMPTY_TRACK_PREFS: TrackPrefs = {
  version: 1,
  audioLanguage: null,
  subtitleLanguage: null,
  titles: {},
};
const MAX_TITLES = 400;

/**
 * withoutProvider finds a provider's titles by the part up to '|', so both must change together.
 */
export const titleKey = (providerId: string, { kind, id }: { kind: string; id: string }): string =>
  `${providerId}|${kind}:${id}`;

// Reading a stored record

const textOf = (value: unknown) =>
  typeof value === 'string' && value.length > 0 && value.length < 200 ? value : null;

const pickOf = (value: unknown): TrackPick | undefined =>
  isObject(value)
    ? {
        language: textOf(value.language),
        title: textOf(value.title),
        codec: textOf(value.codec),
        forced: value.forced === true,
      }
    : undefined;

export function migrateTrackPrefs(stored: unknown): TrackPrefs {
  if (!isObject(stored) || stored.version !== 1) return EMPTY_TRACK_PREFS;
  const titles: TrackPrefs['titles'] = {};
  for (const [key, entry] of Object.entries(isObject(stored.titles) ? stored.titles : {})) {
    if (!isObject(entry)) continue;
    const audio = pickOf(entry.audio);
    const subtitle = entry.subtitle === 'off' ? 'off' : pickOf(entry.subtitle);
    // An entry without a usable time counts as the oldest and is among the first to go when the
    // list is full.
    const at = typeof entry.at === 'number' ? entry.at : 0;
    titles[key] = { at, ...(audio && { audio }), ...(subtitle && { subtitle }) };
  }
  return {
    version: 1,
    audioLanguage: textOf(stored.audioLanguage),
    subtitleLanguage: textOf(stored.subtitleLanguage),
    titles,
  };
}

// Choosing

export const toPick = ({ language, title, codec, isForced }: EmbeddedTrack): TrackPick => ({
  language,
  title,
  codec,
  forced: isForced,
});

const plain = (text: string | null) => text?.trim().toLowerCase() ?? '';

export function matchPick(tracks: EmbeddedTrack[], pick: TrackPick): EmbeddedTrack | null {
  const base = baseLanguage(pick.language);
  const sameTitle = (track: EmbeddedTrack) => plain(track.title) === plain(pick.title);
  // The title outweighs the other two together, 4 against 2 + 1, and forced outweighs codec.
  const score = (track: EmbeddedTrack) =>
    (sameTitle(track) ? 4 : 0) +
    (track.isForced === pick.forced ? 2 : 0) +
    (plain(track.codec) === plain(pick.codec) ? 1 : 0);
  // Without a known language a pick needs a title to go by, or else any track of unknown language
  // would match. On equal scores the earlier track stays.
  return tracks
    .filter((track) => baseLanguage(track.language) === base && (base || (pick.title && sameTitle(track))))
    .reduce<EmbeddedTrack | null>((best, it) => (best && score(best) >= score(it) ? best : it), null);
}

function firstIn(tracks: EmbeddedTrack[], language: string | null, forced: boolean): EmbeddedTrack | null {
  const fitting = tracks.filter(
    (track) => language && baseLanguage(track.language) === language && track.isForced === forced,
  );
  return fitting.find((track) => track.isDefault) ?? fitting[0] ?? null;
}

function chooseSubtitle(
  subtitles: EmbeddedTrack[],
  chosen: TitleChoice['subtitle'],
  language: string | null,
  heard: string | null,
): EmbeddedTrack | null {
  if (chosen === 'off') return null;
  const known = chosen && matchPick(subtitles, chosen);
  if (known) return known;
  // With nothing learned the file's own default counts; 'off' gives false here, which still lets a
  // forced subtitle in the heard language through below.
  const usual =
    language === null
      ? subtitles.find(({ isDefault, isForced }) => isDefault && !isForced)
      : language !== 'off' && firstIn(subtitles, language, false);
  return usual || firstIn(subtitles, heard, true);
}

/** The tracks to switch to; a `subtitleId` of null turns subtitles off. What is in use already is left out. */
export function chooseTracks(
  { audio, subtitles, audioId, subtitleId }: EmbeddedTracks,
  prefs: TrackPrefs,
  key: string,
): { audioId?: string; subtitleId?: string | null } {
  const chosen = prefs.titles[key];
  const picked = chosen?.audio && matchPick(audio, chosen.audio);
  const track = picked ?? firstIn(audio, prefs.audioLanguage, false);
  // Taken from the track about to be switched to, or else the one playing, since forced subtitles
  // must fit what will be heard.
  const heard = baseLanguage((track ?? audio.find(({ id }) => id === audioId))?.language);
  const subtitle = chooseSubtitle(subtitles, chosen?.subtitle, prefs.subtitleLanguage, heard);
  const wanted = subtitle?.id ?? null;
  return {
    ...(track && track.id !== audioId && { audioId: track.id }),
    ...(wanted !== subtitleId && { subtitleId: wanted }),
  };
}

export function rememberChoice(
  prefs: TrackPrefs,
  key: string,
  kind: 'audio' | 'subtitle',
  track: EmbeddedTrack | null,
  at: number,
): TrackPrefs {
  if (kind === 'audio' && !track) return prefs;
  const pick = track ? toPick(track) : 'off';
  const learned = track ? baseLanguage(track.language) : 'off';
  const titles = { ...prefs.titles, [key]: { ...prefs.titles[key], [kind]: pick, at } };
  // 401 titles give a slice of one. Without the floor of 0, 300 titles would make it slice(0,
  // -100) and delete the 200 oldest.
  const oldest = Object.entries(titles)
    .sort(([, a], [, b]) => a.at - b.at)
    .slice(0, Math.max(0, Object.keys(titles).length - MAX_TITLES));
  for (const [old] of oldest) delete titles[old];
  // A track of unknown language teaches nothing, and neither does a forced subtitle, so picking
  // one leaves the usual subtitle language alone.
  return {
    ...prefs,
    ...(kind === 'audio' && learned && { audioLanguage: learned }),
    ...(kind === 'subtitle' && learned && !track?.isForced && { subtitleLanguage: learned }),
    titles,
  };
}

export function withoutProvider(prefs: TrackPrefs, providerId: string): TrackPrefs {
  const entries = Object.entries(prefs.titles);
  const others = entries.filter(([key]) => !key.startsWith(`${providerId}|`));
  // Getting the same object back tells forgetProviderTracks that nothing was removed, which spares
  // a write.
  return others.length === entries.length ? prefs : { ...prefs, titles: Object.fromEntries(others) };
}

// The record of the signed-in account

let cached: { key: string; prefs: TrackPrefs } | null = null;

const recordKey = (session: Session | null) =>
  session && `player.iptvTracks.${session.serverId}.${session.userId}`;

export function loadTrackPrefs(): TrackPrefs {
  const key = recordKey(useSessionStore.getState().session);
  if (!key) return EMPTY_TRACK_PREFS;
  // Read again only when the account changes, so a record written past saveTrackPrefs would go
  // unseen.
  if (cached?.key !== key) cached = { key, prefs: kept(key, migrateTrackPrefs) };
  return cached.prefs;
}

export function saveTrackPrefs(prefs: TrackPrefs): void {
  const key = recordKey(useSessionStore.getState().session);
  if (!key) return;
  cached = { key, prefs };
  keep(key, prefs);
}

export function forgetProviderTracks(providerId: string): void {
  const prefs = loadTrackPrefs();
  const others = withoutProvider(prefs, providerId);
  if (others !== prefs) saveTrackPrefs(others);
}
