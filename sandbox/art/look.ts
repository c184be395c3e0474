export type Scene =
  | 'coast'
  | 'sea'
  | 'city'
  | 'mountain'
  | 'forest'
  | 'jungle'
  | 'desert'
  | 'meadow'
  | 'snow'
  | 'space'
  | 'house'
  | 'room'
  | 'theatre'
  | 'road'
  | 'sky';

export type Light =
  | 'dawn'
  | 'day'
  | 'noon'
  | 'gold'
  | 'dusk'
  | 'night'
  | 'moon'
  | 'storm'
  | 'fog'
  | 'rain'
  | 'neon'
  | 'violet'
  | 'red'
  | 'blue'
  | 'green';

/** What a title looks like: its place and its light, as in `sea dusk`. */
export type Look = `${Scene} ${Light}`;

/** Width by height of a picture, by what it shows. */
export const aspectOf = (style: string, type: string): number => {
  if (type === 'Backdrop' || type === 'Thumb' || type === 'Chapter') return 16 / 9;
  if (type === 'Logo') return 2.5;
  if (style === 'film' || style === 'series' || style === 'person') return 2 / 3;
  if (style === 'album' || style === 'book' || style === 'artist') return 1;
  return style === 'photo' ? 3 / 2 : 16 / 9;
};
