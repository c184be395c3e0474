import { type Chapter, type Segment, TICKS } from '../jellyfin/model';
import type { Chance } from './random';

const NAMES =
  'Opening;The Letter;A Visitor;Before the Storm;Two Roads;The Bargain;Nightfall;What Was Hidden;The Crossing;Alone;The Truth;Daybreak;Homeward;Credits'.split(
    ';',
  );

export const chaptersFor = (luck: Chance, runTicks: number): Chapter[] => {
  const count = Math.max(3, Math.min(NAMES.length, Math.round(runTicks / TICKS / 600)));
  const named = luck.next() < 0.6;
  return Array.from({ length: count }, (_, at) => ({
    name: named ? (NAMES[at === count - 1 ? NAMES.length - 1 : at] ?? '') : `Chapter ${at + 1}`,
    start: Math.round(((at + (at ? luck.between(-0.2, 0.2) : 0)) / count) * (runTicks / TICKS)) * TICKS,
  }));
};

/** Credits run to the very end; episodes open with a recap now and then, and their titles. */
export const segmentsFor = (luck: Chance, runTicks: number, episode: boolean): Segment[] => {
  const length = Math.floor(runTicks / TICKS);
  const at = (kind: Segment['kind'], start: number, end: number): Segment => ({
    kind,
    start: start * TICKS,
    end: end * TICKS,
  });
  const credits = at('Outro', length - Math.round(episode ? 45 : length * 0.05), length);
  if (!episode) return [credits];
  const recap = luck.next() < 0.4 ? 40 : 0;
  const intro = recap + luck.whole(10, 60);
  return [...(recap ? [at('Recap', 2, recap)] : []), at('Intro', intro, intro + luck.whole(35, 75)), credits];
};
