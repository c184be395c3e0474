import { switchesFileTracks } from '@/platform/video';
import { type EmbeddedTracks, playerState, setPlayerState } from '@/playback/store';
import { type StreamPlan, usualAudio } from '@/playback/streamPlan';
import { engineAudioId, playingAudioIndex } from './audioTracks';
import { NO_EMBEDDED_TRACKS } from './embeddedTracks';
import { getEngine } from './engine';
import type { Tracks } from './source';

const switchesInFile = ({ playMethod }: StreamPlan) => switchesFileTracks && playMethod === 'DirectPlay';

export function changePlan(change: Partial<StreamPlan>): void {
  const { now } = playerState();
  if (now) setPlayerState({ now: { ...now, plan: { ...now.plan, ...change } } });
}

/** The audio of a file whose tracks its server knows by number, and the player by what it finds. */
export class FileTracks implements Tracks {
  private inFile = NO_EMBEDDED_TRACKS;
  private isAudioSet = false;

  reset(): void {
    this.inFile = NO_EMBEDDED_TRACKS;
    this.isAudioSet = false;
  }

  /** At first the plan decides what the file plays, then the player tells. */
  found(tracks: EmbeddedTracks): void {
    const plan = playerState().now?.plan;
    if (!plan || !switchesInFile(plan)) return;
    this.inFile = tracks;
    const planned = engineAudioId(plan.audio, tracks, plan.audioIndex);
    if (planned && !this.isAudioSet) {
      this.isAudioSet = true;
      if (planned !== tracks.audioId) getEngine().embedded.selectAudio(planned);
      return;
    }
    const audioIndex = playingAudioIndex(plan.audio, tracks);
    if (audioIndex !== null && audioIndex !== plan.audioIndex) changePlan({ audioIndex });
  }

  selectAudio(index: number): boolean {
    const plan = playerState().now?.plan;
    const id = plan && switchesInFile(plan) && engineAudioId(plan.audio, this.inFile, index);
    if (!id) return false;
    getEngine().embedded.selectAudio(id);
    changePlan({ audioIndex: index });
    return true;
  }

  /** Would the file, played as it is, sound in another track than this one? `forced`: that made the stream. */
  needStream({ audio, playMethod }: StreamPlan, index: number | null, forced: boolean): boolean {
    const usual = usualAudio(audio);
    if (!usual || index === null || index === usual.index) return false;
    if (!switchesFileTracks || playMethod === 'DirectStream') return true;
    if (playMethod === 'Transcode') return forced;
    return this.inFile.audio.length > 0 && !engineAudioId(audio, this.inFile, index);
  }
}
