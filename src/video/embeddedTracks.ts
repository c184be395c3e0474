import type { AudioTrack, SubtitleTrack } from '@/platform/video';
import type { EmbeddedTrack, EmbeddedTracks } from '@/playback/store';

export const NO_EMBEDDED_TRACKS: EmbeddedTracks = {
  audio: [],
  subtitles: [],
  audioId: null,
  subtitleId: null,
};

type PlayerTrack = Partial<AudioTrack & SubtitleTrack>;

/** The same for the same track as long as its source plays, whether or not the player numbers its tracks. */
export const playerTrackId = ({ id, language, label }: PlayerTrack, place: number): string =>
  id ? `id:${id}` : `ix:${place}:${language ?? ''}:${label ?? ''}`;

const fromPlayerTrack = (track: PlayerTrack, place: number): EmbeddedTrack => ({
  id: playerTrackId(track, place),
  title: track.name?.trim() || null,
  language: track.language?.trim() || null,
  codec: null,
  isDefault: !!track.isDefault,
  isForced: false,
});

function idInUse(tracks: readonly PlayerTrack[], used: PlayerTrack | null | undefined): string | null {
  if (!used) return null;
  const place = tracks.findIndex((track) =>
    used.id ? track.id === used.id : track.label === used.label && track.language === used.language,
  );
  const track = tracks[place];
  return track ? playerTrackId(track, place) : null;
}

export const fromPlayerTracks = (
  audio: readonly PlayerTrack[],
  audioInUse: PlayerTrack | null | undefined,
  subtitles: readonly PlayerTrack[],
  subtitleInUse: PlayerTrack | null | undefined,
): EmbeddedTracks => ({
  audio: audio.map(fromPlayerTrack),
  subtitles: subtitles.map(fromPlayerTrack),
  audioId: idInUse(audio, audioInUse),
  subtitleId: idInUse(subtitles, subtitleInUse),
});

const sameTrack = (a: EmbeddedTrack, b: EmbeddedTrack | undefined) =>
  a.id === b?.id &&
  a.title === b.title &&
  a.language === b.language &&
  a.codec === b.codec &&
  a.isDefault === b.isDefault &&
  a.isForced === b.isForced;

const sameList = (a: EmbeddedTrack[], b: EmbeddedTrack[]) =>
  a.length === b.length && a.every((track, i) => sameTrack(track, b[i]));

export const sameEmbeddedTracks = (a: EmbeddedTracks, b: EmbeddedTracks): boolean =>
  a.audioId === b.audioId &&
  a.subtitleId === b.subtitleId &&
  sameList(a.audio, b.audio) &&
  sameList(a.subtitles, b.subtitles);

export const hasTrackChoice = (tracks: EmbeddedTracks | null): boolean =>
  !!tracks && (tracks.audio.length > 1 || tracks.subtitles.length > 0);
