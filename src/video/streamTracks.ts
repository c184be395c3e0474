import { type EmbeddedTracks, playerState, setPlayerState } from '@/playback/store';
import { sameEmbeddedTracks } from './embeddedTracks';
import type { NativeEngine } from './engine';
import { chooseTracks, loadTrackPrefs, rememberChoice, saveTrackPrefs, titleKey } from './trackPreferences';

/** Under what the user's choice is kept: the channel, the film, or the series for all its episodes. */
function keyOfTitle(): string | null {
  const { live, external } = playerState().now ?? {};
  if (live) {
    const channel = live.channels[live.index];
    const { providerId, titleOf } = live.source;
    const owner = channel && (titleOf?.(channel.id) ?? { providerId, channelId: channel.id });
    return owner ? titleKey(owner.providerId, { kind: 'live', id: owner.channelId }) : null;
  }
  const title = external?.items[external.index];
  if (!external || !title) return null;
  const { id, kind, seriesId } = title;
  return titleKey(
    external.source.providerId,
    kind === 'episode' ? { kind: 'series', id: seriesId ?? id } : { kind: 'film', id },
  );
}

/** The tracks inside a channel or a title of a provider, which knows nothing of the user's choices. */
export class StreamTracks {
  /** The remembered choice counts once for each list of a stream, never over a later pick. */
  private applied = { audio: false, subtitle: false };

  constructor(private readonly engine: NativeEngine) {}

  /** Another stream is about to load. */
  reset(): void {
    this.applied = { audio: false, subtitle: false };
    if (playerState().embedded) setPlayerState({ embedded: null });
  }

  onTracks(tracks: EmbeddedTracks): void {
    const { embedded } = playerState();
    if (!embedded || !sameEmbeddedTracks(embedded, tracks)) setPlayerState({ embedded: tracks });
    const key = keyOfTitle();
    const audio = !this.applied.audio && tracks.audio.length > 0;
    const subtitle = !this.applied.subtitle && tracks.subtitles.length > 0;
    if (!key || !(audio || subtitle)) return;
    const { audioId, subtitleId } = chooseTracks(tracks, loadTrackPrefs(), key);
    this.applied = { audio: this.applied.audio || audio, subtitle: this.applied.subtitle || subtitle };
    if (audio && audioId !== undefined) this.engine.embedded.selectAudio(audioId);
    if (subtitle && subtitleId !== undefined) this.engine.embedded.selectSubtitle(subtitleId);
  }

  selectAudio(id: string): void {
    const { embedded } = playerState();
    const track = embedded?.audio.find((it) => it.id === id);
    if (!embedded || !track || embedded.audioId === id) return;
    this.engine.embedded.selectAudio(id);
    setPlayerState({ embedded: { ...embedded, audioId: id } });
    this.remember('audio', track);
  }

  selectSubtitle(id: string | null): void {
    const { embedded } = playerState();
    const track = embedded?.subtitles.find((it) => it.id === id) ?? null;
    if (!embedded || (id !== null && !track) || embedded.subtitleId === id) return;
    this.engine.embedded.selectSubtitle(id);
    setPlayerState({ embedded: { ...embedded, subtitleId: id } });
    this.remember('subtitle', track);
  }

  private remember(kind: 'audio' | 'subtitle', track: EmbeddedTracks['audio'][number] | null): void {
    const key = keyOfTitle();
    if (key) saveTrackPrefs(rememberChoice(loadTrackPrefs(), key, kind, track, Date.now()));
  }
}
