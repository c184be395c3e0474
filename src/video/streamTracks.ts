import { type EmbeddedTracks, playerState, setPlayerState } from '@/playback/store';
import { sameEmbeddedTracks } from './embeddedTracks';
import type { NativeEngine } from './engine';
import type { Tracks } from './source';
import { chooseTracks, loadTrackPrefs, rememberChoice, saveTrackPrefs } from './trackPreferences';

/** The tracks inside a channel or a title of a provider, which knows nothing of the user's choices. */
export class StreamTracks implements Tracks {
  /** The remembered choice counts once for each list of a stream, never over a later pick. */
  private applied = { audio: false, subtitle: false };

  /** `key`: under what the user's choice is kept. */
  constructor(
    private readonly engine: Pick<NativeEngine, 'embedded'>,
    private readonly key: string,
  ) {}

  reset(): void {
    this.applied = { audio: false, subtitle: false };
    if (playerState().embedded) setPlayerState({ embedded: null });
  }

  found(tracks: EmbeddedTracks): void {
    const { embedded } = playerState();
    if (!embedded || !sameEmbeddedTracks(embedded, tracks)) setPlayerState({ embedded: tracks });
    const audio = !this.applied.audio && tracks.audio.length > 0;
    const subtitle = !this.applied.subtitle && tracks.subtitles.length > 0;
    if (!audio && !subtitle) return;
    const { audioId, subtitleId } = chooseTracks(tracks, loadTrackPrefs(), this.key);
    this.applied = { audio: this.applied.audio || audio, subtitle: this.applied.subtitle || subtitle };
    if (audio && audioId !== undefined) this.engine.embedded.selectAudio(audioId);
    if (subtitle && subtitleId !== undefined) this.engine.embedded.selectSubtitle(subtitleId);
  }

  selectEmbeddedAudio(id: string): void {
    const { embedded } = playerState();
    const track = embedded?.audio.find((it) => it.id === id);
    if (!embedded || !track || embedded.audioId === id) return;
    this.engine.embedded.selectAudio(id);
    setPlayerState({ embedded: { ...embedded, audioId: id } });
    this.remember('audio', track);
  }

  selectEmbeddedSubtitle(id: string | null): void {
    const { embedded } = playerState();
    const track = embedded?.subtitles.find((it) => it.id === id) ?? null;
    if (!embedded || (id !== null && !track) || embedded.subtitleId === id) return;
    this.engine.embedded.selectSubtitle(id);
    setPlayerState({ embedded: { ...embedded, subtitleId: id } });
    this.remember('subtitle', track);
  }

  private remember(kind: 'audio' | 'subtitle', track: EmbeddedTracks['audio'][number] | null): void {
    saveTrackPrefs(rememberChoice(loadTrackPrefs(), this.key, kind, track, Date.now()));
  }
}
