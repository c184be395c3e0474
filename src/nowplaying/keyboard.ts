import { queueSections } from '@/audio/queue';
import { audioSession } from '@/audio/session';
import { audioState } from '@/audio/store';
import type { HardwareKey } from '@/platform/keyInput';
import { minimize } from './leaving';
import { hasLyrics, screenState, setScreenState, shownPanel, togglePanel } from './screen';

/** Seconds that an arrow covers. */
const SKIPS = { song: { back: -10, forward: 10 }, book: { back: -15, forward: 30 } };

/** The entries that the arrows reach: those that the user chose. */
function rows() {
  const { upNext, rest } = queueSections(audioState().queue);
  return [...upNext, ...rest];
}

/** A keyboard at a phone, a tablet or in the browser. */
export function hearKeyboard({ key, shift, alt }: HardwareKey): void {
  const session = audioSession();
  const skips = audioState().longForm ? SKIPS.book : SKIPS.song;
  switch (key) {
    case ' ':
    case 'k':
      session.togglePlay();
      return;
    case 'ArrowLeft':
      if (shift) session.previous();
      else session.skip(skips.back);
      return;
    case 'ArrowRight':
      if (shift) session.next();
      else session.skip(skips.forward);
      return;
    case 'q':
      togglePanel('queue');
      return;
    case 'l':
      if (hasLyrics()) togglePanel('lyrics');
      return;
    case 'Escape':
      if (!screenState().wide && screenState().panel !== 'none') setScreenState({ panel: 'none' });
      else minimize();
      return;
    default:
      if (shownPanel() === 'queue') pressInQueue(key, alt);
  }
}

function pressInQueue(key: string, alt: boolean): void {
  const { selected } = screenState();
  if (key === 'ArrowUp' || key === 'ArrowDown') choose(key === 'ArrowUp' ? -1 : 1, alt);
  else if (!selected) return;
  else if (key === 'Enter') audioSession().jump(selected);
  else if (key === 'Backspace' || key === 'Delete') removeSelected(selected);
}

/** With Alt the chosen song itself goes up or down. */
function choose(step: -1 | 1, moves: boolean): void {
  const list = rows();
  const at = list.findIndex(({ entry }) => entry.key === screenState().selected);
  const chosen = list[at];
  const neighbour = list[at + step];
  if (!chosen) setScreenState({ selected: list[0]?.entry.key ?? null });
  else if (!neighbour) return;
  else if (moves) audioSession().move(chosen.index, neighbour.index);
  else setScreenState({ selected: neighbour.entry.key });
}

function removeSelected(key: string): void {
  const list = rows();
  const at = list.findIndex(({ entry }) => entry.key === key);
  if (at < 0) return;
  audioSession().remove(key);
  if (audioState().queue.entries.some((entry) => entry.key === key)) return;
  setScreenState({ selected: (list[at + 1] ?? list[at - 1])?.entry.key ?? null });
}
