import { secondsToTicks } from '@/api/ticks';
import { playerState, setPlayerState } from '@/playback/store';
import { videoPosition } from './snapshot';
import { Unplayable, type VideoSource } from './source';
import { loadErrorText } from './titleInfo';

/** Says on the screen why nothing plays. `source`: what was to play, as long as it is. */
export class FailureWord {
  private said = '';

  constructor(private readonly source: () => VideoSource | null) {}

  say(failure: unknown): void {
    const isNews = playerState().status !== 'error';
    const position = videoPosition();
    const error = failure instanceof Unplayable ? failure.message : loadErrorText(failure);
    // The same again may have been explained by now.
    if (!isNews && error === this.said) return;
    this.said = error;
    setPlayerState({ status: 'error', error, playing: false });
    if (isNews) void this.source()?.ended?.(secondsToTicks(position));
    if (failure instanceof Unplayable) void this.explain(failure);
  }

  private async explain({ message, reason }: Unplayable): Promise<void> {
    const source = this.source();
    const text = await reason.catch(() => null);
    if (text && source === this.source() && playerState().error === message) setPlayerState({ error: text });
  }
}
