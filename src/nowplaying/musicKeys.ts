import { audioState } from '@/audio/store';
import { activePlayback } from '@/playback/player';
import { usePlayerStore } from '@/playback/store';
import { type TvKey, tvKeyFromEvent } from '@/tvfocus/keys';
import { useTvRemote } from '@/tvfocus/remote';

type MusicStep = { skip: number } | 'next' | 'previous';

/** What rewind and fast-forward do while music or an audiobook plays. A long press counts once, at its end. */
function musicKeyAction({ key, phase }: TvKey, longForm: boolean): MusicStep | null {
  if (phase === 'holdStart') return null;
  if (key === 'rewind') return longForm ? { skip: -15 } : 'previous';
  if (key === 'fastForward') return longForm ? { skip: 30 } : 'next';
  return null;
}

/** Hears these keys on every page. */
export function MusicKeys() {
  const playsMusic = usePlayerStore(({ now }) => now?.kind === 'audio');
  useTvRemote(playsMusic, (event) => {
    const pressed = tvKeyFromEvent(event);
    const step = pressed && musicKeyAction(pressed, audioState().longForm);
    if (!step) return;
    if (typeof step === 'object') activePlayback.skip(step.skip);
    else activePlayback[step]();
  });
  return null;
}
