import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { isPlayedAt } from '@/outbox/rules';

// A film may lie in several files. To the server the first is the film, and each further one an item of its own, with a
// place and a mark that no list shows. The film's own place and mark are therefore kept as they are for the whole.

type Files = readonly BaseItemDto[];

/** One of the files of a film: all of them, and which it is. */
export type FilmFile = { files: Files; at: number };

/** Also an episode can be in several. */
export const isInFiles = ({ Type, PartCount }: BaseItemDto): boolean =>
  Type !== 'AudioBook' && (PartCount ?? 0) > 1;

export const isLastFile = ({ files, at }: FilmFile): boolean => at === files.length - 1;

const LAST_MOMENT_TICKS = 5e7;
/** The film's own place while it is in a later file. Players that know nothing of that begin there, and go on. */
const lastMoment = ({ RunTimeTicks }: BaseItemDto) => Math.max(0, (RunTimeTicks ?? 0) - LAST_MOMENT_TICKS);

/** Whether that place in a film stands for one in a later file. */
export const leadsOn = (film: BaseItemDto, ticks: number): boolean =>
  isInFiles(film) && ticks > 0 && ticks >= lastMoment(film);

const placeOf = ({ UserData }: BaseItemDto) => UserData?.PlaybackPositionTicks ?? 0;
const playedAt = ({ UserData }: BaseItemDto) => Date.parse(UserData?.LastPlayedDate ?? '') || 0;

/** In which of its files a film was left. */
export function fileLeft(files: Files): number {
  const [film = {}, ...later] = files;
  // Files that an older version saved know no dates.
  const [last = film] = later.sort(
    (a, b) => playedAt(b) - playedAt(a) || Number(placeOf(b) > 0) - Number(placeOf(a) > 0),
  );
  const at = files.indexOf(last);
  if (leadsOn(film, placeOf(film))) return Math.min(last.UserData?.Played ? at + 1 : at, files.length - 1);
  // Nobody was there to say so: an app was closed, or for another player the film was over with its first file.
  const isBehind = film.UserData?.Played || isPlayedAt(placeOf(film), film.RunTimeTicks);
  return isBehind && placeOf(last) > 0 && playedAt(last) > playedAt(film) ? at : 0;
}

/** What the film's own place and mark become when one of its files is left. Null where the server gets that right. */
export function filmLeftAt(
  { files, at }: FilmFile,
  ticks: number,
): { positionTicks: number; played: boolean } | null {
  const [film = {}] = files;
  const isOver = isPlayedAt(ticks, files[at]?.RunTimeTicks);
  if (at === 0)
    return isOver ? { positionTicks: Math.min(ticks, lastMoment(film) - 1), played: false } : null;
  if (isOver && at === files.length - 1) return { positionTicks: 0, played: true };
  return { positionTicks: lastMoment(film), played: false };
}

const lengthOf = (files: Files) => files.reduce((sum, { RunTimeTicks }) => sum + (RunTimeTicks ?? 0), 0);

/** How much of the whole film lies before a place in one of its files. */
export const percentageAt = ({ files, at }: FilmFile, ticks: number): number =>
  (100 * (lengthOf(files.slice(0, at)) + ticks)) / (lengthOf(files) || 1);

/** The film with the length of all its files, and with how much of them was seen. */
export function wholeOf(files: Files): BaseItemDto {
  const [film = {}] = files;
  const at = fileLeft(files);
  const ticks = placeOf(files[at] ?? film);
  const UserData = film.UserData && {
    ...film.UserData,
    ...((at > 0 || ticks > 0) && { PlayedPercentage: percentageAt({ files, at }, ticks) }),
    ...(at > 0 && { Played: false, PlaybackPositionTicks: lastMoment(film) }),
  };
  return { ...film, CumulativeRunTimeTicks: lengthOf(files), UserData };
}

/** Of all its files, where they are known. To a server each e-book takes a second. */
export const lengthOfAll = ({ Type, CumulativeRunTimeTicks, RunTimeTicks }: BaseItemDto) =>
  Type === 'Book' ? null : (CumulativeRunTimeTicks ?? RunTimeTicks);

/** Where the title was left, from the beginning of its first file on. */
export function placeInAll(item: BaseItemDto): number {
  const { CumulativeRunTimeTicks: length = 0, UserData } = item;
  const ticks = placeOf(item);
  return length && leadsOn(item, ticks) ? (length * (UserData?.PlayedPercentage ?? 0)) / 100 : ticks;
}
