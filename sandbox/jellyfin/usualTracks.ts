import type { MediaSourceInfo, MediaStream } from '@jellyfin/sdk/lib/generated-client/models';
import type { Item, User } from './model';
import type { ServerState } from './state';

/**
 * The sound that is on. Unless the user chose it, the server checks only tracks that are flagged as the default: where a
 * file has none, it takes any sound for playable.
 */
export const chooseAudio = (
  state: ServerState,
  user: User,
  item: Item,
  source: MediaSourceInfo,
  asked: number | null | undefined,
): { audio?: MediaStream; isChecked: boolean } => {
  const tracks = (source.MediaStreams ?? []).filter((stream) => stream.Type === 'Audio');
  const { RememberAudioSelections, AudioLanguagePreference, PlayDefaultAudioTrack } = user.configuration;
  const remembered = RememberAudioSelections ? state.userData.of(user.id, item.id).audioIndex : undefined;
  const chosen =
    tracks.find((track) => track.Index === asked) ?? tracks.find((track) => track.Index === remembered);
  const flagged = PlayDefaultAudioTrack ? tracks.find((track) => track.IsDefault) : undefined;
  const inLanguage = tracks.find(
    (track) => AudioLanguagePreference && track.Language === AudioLanguagePreference,
  );
  return {
    audio: chosen ?? flagged ?? inLanguage ?? tracks[0],
    isChecked: !!chosen || !!flagged || !PlayDefaultAudioTrack || !source.MediaStreams?.some(isPicture),
  };
};

const isPicture = ({ Type }: MediaStream) => Type === 'Video';

/** The subtitle that is on: the asked one, the remembered one, or what the user's mode picks; -1 for none by choice. */
export const chooseSubtitle = (
  state: ServerState,
  user: User,
  item: Item,
  source: MediaSourceInfo,
  audio: MediaStream | undefined,
  asked: number | null | undefined,
): number | undefined => {
  if (asked !== undefined && asked !== null) return asked;
  const {
    SubtitleMode: mode,
    RememberSubtitleSelections,
    SubtitleLanguagePreference: language,
  } = user.configuration;
  const remembered = state.userData.of(user.id, item.id).subtitleIndex;
  if (RememberSubtitleSelections && mode !== 'None' && remembered !== undefined) return remembered;
  const tracks = (source.MediaStreams ?? []).filter((stream) => stream.Type === 'Subtitle');
  const inLanguage = tracks.filter((track) => !language || track.Language === language);
  const forced = inLanguage.find((track) => track.IsForced);
  const full = inLanguage.find((track) => !track.IsForced);
  switch (mode) {
    case 'None':
      return undefined;
    case 'Always':
      return (full ?? forced)?.Index;
    case 'OnlyForced':
      return forced?.Index;
    case 'Smart':
      return (!language || audio?.Language !== language ? (full ?? forced) : forced)?.Index;
    default:
      return (
        tracks.find((track) => track.IsExternal) ?? tracks.find((track) => track.IsDefault || track.IsForced)
      )?.Index;
  }
};

/** A source as an item shows it: with the tracks that would be on for the user. */
export const withUsualTracks = (
  state: ServerState,
  user: User,
  item: Item,
  source: MediaSourceInfo,
): MediaSourceInfo => {
  if (!source.MediaStreams?.some(isPicture)) return source;
  const { audio } = chooseAudio(state, user, item, source, undefined);
  return {
    ...source,
    DefaultAudioStreamIndex: audio?.Index,
    DefaultSubtitleStreamIndex: chooseSubtitle(state, user, item, source, audio, undefined),
  };
};
