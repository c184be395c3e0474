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

/** The lines of a song; plain text comes without times. */
export const lyricsOf = ({ name, runTicks = 0, lyrics }: Item) => {
  const lines = [name, ...WORDS, ...WORDS.slice(4), name];
  const step = Math.floor((runTicks * 0.86) / lines.length);
  return lines.map((text, at) =>
    lyrics === 'timed' ? { Text: text, Start: Math.floor(runTicks * 0.06) + at * step } : { Text: text },
  );
};
