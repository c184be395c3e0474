import type { LyricLine } from '@jellyfin/sdk/lib/generated-client/models';
import type { Item } from '../jellyfin/model';

const WORDS = [
  'I left the light on in the hall',
  'and the kettle on its own',
  'There is a train that never calls',
  'and a road that walks you home',
  'Hold the line, hold the weather',
  'We were always almost there',
  'Count the windows, count the feathers',
  'Falling slowly through the air',
  '',
  'Oh, say it once again',
  'Say it to the rain',
  'Nobody is listening but me',
];

/** Each word follows the one before it without a pause, and the last one lingers. */
const cuesOf = (text: string, start: number, length: number) =>
  [...text.matchAll(/\S+/g)].map((word, at, { length: count }) => ({
    Position: word.index,
    EndPosition: word.index + word[0].length,
    Start: start + Math.floor((length * at) / count),
    End: start + Math.floor((length * (at + 1)) / count),
  }));

/** The lines of a song. Plain text comes without times, and few songs have them for each word. */
export const lyricsOf = ({ name, runTicks = 0, lyrics }: Item): LyricLine[] => {
  const lines = [name, ...WORDS, ...WORDS.slice(4), name];
  const step = Math.floor((runTicks * 0.86) / lines.length);
  return lines.map((Text, at) => {
    if (lyrics === 'plain') return { Text };
    const Start = Math.floor(runTicks * 0.06) + at * step;
    return { Text, Start, ...(lyrics === 'words' && { Cues: cuesOf(Text, Start, step * 0.8) }) };
  });
};
