import { describeError, isFromGateway } from '@/accounts/errors';
import { wait } from '@/basics/wait';
import { playerState, setPlayerState } from '@/playback/store';
import { toast } from '@/ui/toast';
import { getEngine } from './engine';
import { changePlan } from './fileTracks';
import type { Stage } from './stage';
import { parseVtt } from './webvtt';

/** For an embedded subtitle the server first reads the whole film, once. */
const PATIENCE_MS = 600_000;
const AGAIN_MS = 5000;

/** The subtitles that a title's plan offers: texts beside the picture, or drawn into it by the server. */
export class SideSubtitles {
  constructor(private readonly stage: Stage) {}

  async select(index: number | null): Promise<void> {
    const plan = playerState().now?.plan;
    if (!plan) return;
    const option = plan.subtitles.find((it) => it.index === index);
    if (!option?.url) setPlayerState({ cues: null });
    const subtitleIndex = option?.index ?? null;
    const isDrawn = plan.burnedSubtitle || (option && !option.url);
    if (!isDrawn) this.choose(subtitleIndex);
    if (isDrawn || this.stage.isReloading) await this.stage.reload({ subtitleIndex });
    if (!option?.url) return;
    this.endEmbedded();
    await this.load(option.index);
  }

  private choose(subtitleIndex: number | null): void {
    changePlan({ subtitleIndex });
    this.stage.source?.tick?.('SubtitleTrackChange');
  }

  /** One subtitle is enough. */
  private endEmbedded(): void {
    const { embedded } = playerState();
    if (!embedded?.subtitleId) return;
    getEngine().embedded.selectSubtitle(null);
    setPlayerState({ embedded: { ...embedded, subtitleId: null } });
  }

  private async load(index: number): Promise<void> {
    const { source } = this.stage;
    const wanted = () => {
      const plan = source === this.stage.source ? playerState().now?.plan : null;
      const option = plan?.subtitles.find((it) => it.index === index);
      return plan?.subtitleIndex === index && option?.url ? option : null;
    };
    const until = Date.now() + PATIENCE_MS;
    for (let option = wanted(); source && option; option = wanted()) {
      try {
        const text = await source.subtitleText(option, until - Date.now());
        if (wanted()) setPlayerState({ cues: parseVtt(text) });
        return;
      } catch (failure) {
        const { kind, status, title } = describeError(failure);
        // A proxy in between gives up sooner than the server, which goes on reading; and a server may have moved.
        const later = kind === 'timeout' || kind === 'offline' || isFromGateway(status);
        if (later && Date.now() + AGAIN_MS < until) {
          await wait(AGAIN_MS);
          continue;
        }
        if (wanted()) {
          setPlayerState({ cues: null });
          this.choose(null);
          toast('The subtitle could not be loaded.');
        }
        console.warn(`[player] subtitles failed: ${title}`);
        return;
      }
    }
  }
}
