import { releaseChannels } from './channels';

// Long lists are the largest things in the memory: on small devices they go a while after the last screen that shows them.

export const RELEASE_DELAY_MS = 10_000;

type Timer = ReturnType<typeof setTimeout>;
type Options = {
  release: () => unknown;
  enabled: () => boolean;
  delayMs?: number;
  setTimer?: (run: () => void, ms: number) => Timer;
  clearTimer?: (timer: Timer) => void;
};

export function createChannelHolds({
  release,
  enabled,
  delayMs = RELEASE_DELAY_MS,
  setTimer = setTimeout,
  clearTimer = clearTimeout,
}: Options) {
  let count = 0;
  let timer: Timer | undefined;
  const cancel = () => {
    if (timer !== undefined) clearTimer(timer);
    timer = undefined;
  };
  const idle = () => {
    cancel();
    if (count > 0 || !enabled()) return;
    timer = setTimer(() => {
      timer = undefined;
      if (count === 0 && enabled()) release();
    }, delayMs);
  };
  return {
    /** Returns what gives the hold back. */
    hold(): () => void {
      count++;
      cancel();
      let isHeld = true;
      return () => {
        if (!isHeld) return;
        isHeld = false;
        count--;
        idle();
      };
    },
    /** Something ended that may have loaded lists nobody holds. */
    idle,
  };
}

let isLite = () => false;
/** While the check says so, lists leave the memory once no screen holds them. */
export const setChannelLiteCheck = (check: () => boolean): void => {
  isLite = check;
};

export const channelHolds = createChannelHolds({ release: releaseChannels, enabled: () => isLite() });
