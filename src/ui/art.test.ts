import { expect, it } from 'vitest';
import { fallbackArt, generatedArt, hslToHex, initials } from './art';

it('makes the same picture of the same name on every device', () => {
  expect(hslToHex(0, 0.42, 0.31)).toBe('#702E2E');
  const art = fallbackArt('abc');
  expect(art).toMatchObject({
    angle: 135,
    from: '#3A2E70',
    to: '#2D1938',
    glow: '#6147D1',
    glowCenter: { x: 0.46, y: 0.18 },
    start: { x: 0.146, y: 0.146 },
    end: { x: 0.854, y: 0.854 },
    css:
      'radial-gradient(circle at 46% 18%, #6147D159 0%, #6147D100 70%), ' +
      'linear-gradient(135deg, #3A2E70 0%, #2D1938 100%)',
  });
  for (const same of ['  ABC ', 'ＡＢＣ']) expect(fallbackArt(same).css).toBe(art.css);
  expect(fallbackArt('', 'abc').css).toBe(art.css);
  expect(fallbackArt('')).toMatchObject({ angle: 160, from: '#6F702E', to: '#382B19', glow: '#CFD147' });
});

it.each([
  ['Science Fiction', 'Genre', undefined, 'sparkles'],
  ['Action & Adventure', 'Genre', undefined, 'flame'],
  ['Romantic Comedy', 'Genre', undefined, 'face.smiling'],
  ['Drama', 'Genre', undefined, 'theatermasks'],
  ['Hip-Hop', 'MusicGenre', undefined, 'music.mic'],
  ['r & b', 'MusicGenre', undefined, 'music.mic'],
  ['Jazz', 'MusicGenre', undefined, 'music.note'],
  ['Shows', 'CollectionFolder', 'tvshows', 'tv'],
  ['Things', 'Folder', undefined, 'folder'],
  ['Odd', 'constructor', 'toString', 'play.rectangle'],
])('%s (%s) gets its icon', (title, type, collection, icon) => {
  expect(generatedArt(title, type, collection).icon).toBe(icon);
});

it('names the untitled', () => expect(generatedArt(' ', 'Movie').title).toBe('Untitled'));

it.each([
  ['  mary   ann smith ', 'MA'],
  ['42nd Street', '4S'],
  ['¡Hola!', 'H'],
  ['- 𐐨bc', '𐐀'],
  ['', ''],
  [null, ''],
])('initials of %j', (name, letters) => expect(initials(name)).toBe(letters));
