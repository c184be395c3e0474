import { foldText } from '../fold';
import { createPauses } from '../transport';
import type { VodTitle } from './records';
import type { TitleIndex } from './store';

const STEP = 2000;

export async function buildTitleIndex(titles: readonly VodTitle[]): Promise<TitleIndex> {
  const folded: string[] = [];
  const pause = createPauses();
  for (let at = 0; at < titles.length; at += STEP) {
    for (const { name } of titles.slice(at, at + STEP)) folded.push(foldText(name));
    await pause();
  }
  return { titles, folded };
}

/** From 4 for the very name down to 1 for words inside of words; 0 for no hit. */
function titleScore(folded: string, words: readonly string[], query: string): number {
  if (!words.every((word) => folded.includes(word))) return 0;
  if (folded === query) return 4;
  if (folded.startsWith(query)) return 3;
  return words.every((word) => ` ${folded}`.includes(` ${word}`)) ? 2 : 1;
}

/** The best first; of equally good ones those with the better rating, then the newer ones. */
export function searchTitles({ titles, folded }: TitleIndex, query: string, limit = 120): VodTitle[] {
  const text = foldText(query);
  if (!text) return [];
  const words = text.split(' ');
  const hits: { title: VodTitle; score: number }[] = [];
  titles.forEach((title, at) => {
    const score = titleScore(folded[at] ?? '', words, text);
    if (score) hits.push({ title, score });
  });
  return hits
    .sort(
      (a, b) =>
        b.score - a.score ||
        (b.title.rating ?? 0) - (a.title.rating ?? 0) ||
        (b.title.year ?? 0) - (a.title.year ?? 0),
    )
    .slice(0, limit)
    .map(({ title }) => title);
}
