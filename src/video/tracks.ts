import { describeError } from '@/accounts/errors';
import { getText } from '@/api/playback';
import { switchesFileTracks } from '@/platform/video';
import { playContext } from '@/playback/context';
import { type EmbeddedTracks, playerState, setPlayerState } from '@/playback/store';
import { currentAddress } from '@/playback/streamAddress';
import type { StreamPlan } from '@/playback/streamPlan';
import { engineAudioId, playingAudioIndex } from './audioTracks';
import { VideoControls } from './controls';
import { NO_EMBEDDED_TRACKS } from './embeddedTracks';
import { StreamTracks } from './streamTracks';
import { parseVtt } from './webvtt';

/** What a reload changes; the rest stays as it is. */
export type ReloadOptions = {
  audioIndex?: number | null;
  subtitleIndex?: number | null;
  bitrateChoice?: number | null;
  autoplay?: boolean;
};

/** For an embedded subtitle the server first reads the whole film, once. */
const CUES_PATIENCE_MS = 600_000;
const CUES_AGAIN_MS = 5000;
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** The choice of audio and subtitles: inside the file, by a text beside it, or by another stream. */
export abstract class VideoTracks extends VideoControls {
  /** What the player found inside the playing file. */
  private fileTracks = NO_EMBEDDED_TRACKS;
  private fileAudioSet = false;
  /** The chosen audio track sounds only because the server was made to prepare a stream. */
  private streamForced = false;
  protected readonly streamTracks = new StreamTracks(this.engine);

  abstract reload(options?: ReloadOptions): Promise<void>;

  protected tracksReset(streamForced: boolean): void {
    this.fileTracks = NO_EMBEDDED_TRACKS;
    this.fileAudioSet = false;
    this.streamForced = streamForced;
  }

  private changePlan(change: Partial<StreamPlan>): void {
    const { now } = playerState();
    if (now) setPlayerState({ now: { ...now, plan: { ...now.plan, ...change } } });
  }

  // Inside the stream of a channel or of another provider's title

  selectEmbeddedAudio(id: string): void {
    this.streamTracks.selectAudio(id);
  }

  selectEmbeddedSubtitle(id: string | null): void {
    this.streamTracks.selectSubtitle(id);
  }

  // Audio

  async selectAudio(index: number): Promise<void> {
    const plan = playerState().now?.plan;
    if (!plan || plan.audioIndex === index) return;
    const id = switchesInFile(plan) && engineAudioId(plan.audio, this.fileTracks, index);
    if (id) {
      this.engine.embedded.selectAudio(id);
      this.changePlan({ audioIndex: index });
    } else await this.reload({ audioIndex: index });
    this.reportNow('AudioTrackChange');
  }

  /** Would the file, played as it is, sound in another track than this one? */
  protected audioNeedsStream({ audio, playMethod }: StreamPlan, index: number | null): boolean {
    const usual = audio.find((option) => option.isDefault) ?? audio[0];
    if (!usual || index === null || index === usual.index) return false;
    if (!switchesFileTracks || playMethod === 'DirectStream') return true;
    if (playMethod === 'Transcode') return this.streamForced;
    return this.fileTracks.audio.length > 0 && !engineAudioId(audio, this.fileTracks, index);
  }

  /** At first the plan decides what the file plays, then the player tells. */
  protected onFileTracks(tracks: EmbeddedTracks): void {
    const plan = playerState().now?.plan;
    if (!plan || !switchesInFile(plan)) return;
    this.fileTracks = tracks;
    const planned = engineAudioId(plan.audio, tracks, plan.audioIndex);
    if (planned && !this.fileAudioSet) {
      this.fileAudioSet = true;
      if (planned !== tracks.audioId) this.engine.embedded.selectAudio(planned);
      return;
    }
    const audioIndex = playingAudioIndex(plan.audio, tracks);
    if (audioIndex !== null && audioIndex !== plan.audioIndex) this.changePlan({ audioIndex });
  }

  // Subtitles

  async selectSubtitle(index: number | null): Promise<void> {
    const plan = playerState().now?.plan;
    if (!plan) return;
    const option = plan.subtitles.find((it) => it.index === index);
    if (!option?.url) setPlayerState({ cues: null });
    if (plan.burnedSubtitle || (option && !option.url))
      await this.reload({ subtitleIndex: option?.index ?? null });
    else {
      this.changePlan({ subtitleIndex: option?.index ?? null });
      this.reportNow('SubtitleTrackChange');
    }
    if (option?.url) await this.loadCues(option.index);
  }

  private async loadCues(index: number): Promise<void> {
    const itemId = playerState().now?.item.Id;
    const url = playerState().now?.plan.subtitles.find((it) => it.index === index)?.url;
    if (!url) return;
    const wanted = () => {
      const { now } = playerState();
      return now?.item.Id === itemId && now?.plan.subtitleIndex === index;
    };
    const until = Date.now() + CUES_PATIENCE_MS;
    while (wanted()) {
      try {
        const { api, server } = playContext();
        const text = await getText(api, currentAddress(server, url), { timeoutMs: until - Date.now() });
        if (wanted()) setPlayerState({ cues: parseVtt(text) });
        return;
      } catch (failure) {
        const { kind, status = 0, title } = describeError(failure);
        // A proxy in between gives up sooner than the server, which goes on reading; and a server may have moved.
        const later = kind === 'timeout' || kind === 'offline' || [502, 503, 504].includes(status);
        if (later && Date.now() + CUES_AGAIN_MS < until) {
          await wait(CUES_AGAIN_MS);
          continue;
        }
        if (wanted()) setPlayerState({ cues: null });
        console.warn(`[player] subtitles failed: ${title}`);
        return;
      }
    }
  }
}

const switchesInFile = ({ playMethod }: StreamPlan) => switchesFileTracks && playMethod === 'DirectPlay';
