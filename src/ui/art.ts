import { fnv1a } from '@/basics/fnv1a';
import { textDirection } from '@/theme/text';
import type { IconName } from './icon';

type Point = { x: number; y: number };

export type FallbackArt = {
  from: string;
  to: string;
  /** As in CSS: 0 points up, angles turn clockwise. */
  angle: number;
  /** The same gradient for views that take points of the unit square. */
  start: Point;
  end: Point;
  glow: string;
  glowCenter: Point;
  /** The whole picture as a CSS background. */
  css: string;
  direction: 'ltr' | 'rtl';
};

export type GeneratedArt = { art: FallbackArt; icon: IconName; title: string };

export function hslToHex(hue: number, saturation: number, lightness: number): string {
  const a = saturation * Math.min(lightness, 1 - lightness);
  const channel = (n: number) => {
    const k = (n + hue / 30) % 12;
    const value = lightness - a * Math.max(-1, Math.min(k - 3, 9 - k, 1));
    return Math.round(value * 255)
      .toString(16)
      .padStart(2, '0');
  };
  return `#${channel(0)}${channel(8)}${channel(4)}`.toUpperCase();
}

const ANGLES = [135, 160, 200, 225] as const;

/** A picture made of a name: a gradient with a glow, always the same for the same name. */
export function fallbackArt(name: string, fallbackKey = ''): FallbackArt {
  const hash = fnv1a(name.normalize('NFKC').trim().toLowerCase() || fallbackKey.trim());
  const angle = ANGLES[((hash >>> 20) & 3) as 0 | 1 | 2 | 3];
  const hue = hash % 360;
  const offset = 24 + ((hash >>> 9) % 33);
  const hue2 = (hue + ((hash >>> 17) & 1 ? offset : -offset) + 360) % 360;
  const from = hslToHex(hue, 0.42, 0.31);
  const to = hslToHex(hue2, 0.38, 0.16);
  const glow = hslToHex(hue, 0.6, 0.55);
  const glowX = 20 + ((hash >>> 24) % 61);

  const radians = ((angle - 90) * Math.PI) / 180;
  const dx = Math.cos(radians) / 2;
  const dy = Math.sin(radians) / 2;
  const round = (n: number) => Math.round(n * 1000) / 1000;
  return {
    from,
    to,
    angle,
    start: { x: round(0.5 - dx), y: round(0.5 - dy) },
    end: { x: round(0.5 + dx), y: round(0.5 + dy) },
    glow,
    glowCenter: { x: glowX / 100, y: 0.18 },
    css:
      `radial-gradient(circle at ${glowX}% 18%, ${glow}59 0%, ${glow}00 70%), ` +
      `linear-gradient(${angle}deg, ${from} 0%, ${to} 100%)`,
    direction: textDirection(name),
  };
}

type Rule = readonly [RegExp, IconName];

const GENRE_RULES: readonly Rule[] = [
  [/action|martial/, 'flame'],
  [/comed|sitcom|stand.?up/, 'face.smiling'],
  [/horror/, 'moon.fill'],
  [/thrill|suspense/, 'eye'],
  [/crime|myster|detective|film.?noir/, 'magnifyingglass'],
  [/sci.?fi|science|space/, 'sparkles'],
  [/fantas|magic|fairy/, 'wand.and.stars'],
  [/anim|anime|cartoon/, 'paintpalette'],
  [/romanc|love/, 'heart'],
  [/famil|kids|child/, 'person.2'],
  [/adventure/, 'map'],
  [/\bwar\b|military/, 'shield'],
  [/western/, 'sun.max.fill'],
  [/sport/, 'trophy'],
  [/music|musical/, 'guitars'],
  [/documentar|reality|biograph|news/, 'camera'],
  [/histor/, 'book'],
  [/nature|travel|food/, 'leaf'],
  [/talk/, 'mic.fill'],
  [/foreign|world|international/, 'globe'],
];

const MUSIC_GENRE_RULES: readonly Rule[] = [
  [/rock|metal|punk|grunge|blues|country|folk|indie/, 'guitars'],
  [/hip.?hop|\brap\b|vocal|\br\s?&?\s?b\b|soul|gospel|nasheed/, 'music.mic'],
  [/classical|orchestr|soundtrack|score/, 'music.note.list'],
  [/podcast|spoken|talk|audiobook|quran/, 'waveform'],
];

const COLLECTION_ICONS = new Map<string | null | undefined, IconName>([
  ['movies', 'film'],
  ['tvshows', 'tv'],
  ['music', 'music.note'],
  ['books', 'waveform'],
  ['boxsets', 'folder'],
  ['playlists', 'music.note.list'],
  ['homevideos', 'play.rectangle'],
  ['photos', 'photo'],
  ['livetv', 'antenna.radiowaves.left.and.right'],
  ['musicvideos', 'play.rectangle'],
]);

const TYPE_ICONS = new Map<string | null | undefined, IconName>([
  ['Movie', 'film'],
  ['Trailer', 'film'],
  ['Video', 'play.rectangle'],
  ['MusicVideo', 'play.rectangle'],
  ['Series', 'tv'],
  ['Season', 'tv'],
  ['Episode', 'tv'],
  ['MusicAlbum', 'music.note'],
  ['Audio', 'music.note'],
  ['MusicGenre', 'music.note'],
  ['AudioBook', 'waveform'],
  ['Book', 'book'],
  ['MusicArtist', 'music.mic'],
  ['Person', 'person'],
  ['Playlist', 'music.note.list'],
  ['BoxSet', 'folder'],
  ['CollectionFolder', 'folder'],
  ['UserView', 'folder'],
  ['Folder', 'folder'],
  ['Genre', 'theatermasks'],
  ['Channel', 'antenna.radiowaves.left.and.right'],
  ['TvChannel', 'antenna.radiowaves.left.and.right'],
  ['LiveTvChannel', 'antenna.radiowaves.left.and.right'],
]);

type ItemType = string | null | undefined;

function iconForType(type: ItemType, collectionType?: ItemType): IconName {
  return COLLECTION_ICONS.get(collectionType) ?? TYPE_ICONS.get(type) ?? 'play.rectangle';
}

function genreIcon(name: string, type: 'Genre' | 'MusicGenre'): IconName {
  const rules = type === 'MusicGenre' ? MUSIC_GENRE_RULES : GENRE_RULES;
  const lower = name.toLowerCase();
  return rules.find(([pattern]) => pattern.test(lower))?.[1] ?? iconForType(type);
}

/** The picture of an item that has none. Untitled items still differ by id. */
export function generatedArt(
  title: string | null | undefined,
  type: ItemType,
  collectionType?: ItemType,
  id = '',
): GeneratedArt {
  const name = title?.trim() ?? '';
  const isGenre = type === 'Genre' || type === 'MusicGenre';
  return {
    art: fallbackArt(name, id),
    icon: isGenre ? genreIcon(name, type) : iconForType(type, collectionType),
    title: name || 'Untitled',
  };
}

/** At most two capitals: "MA" for "mary ann smith". */
export function initials(name: string | null | undefined): string {
  return (name ?? '')
    .split(/\s+/)
    .map((word) => /[\p{L}\p{N}]/u.exec(word)?.[0] ?? '')
    .filter(Boolean)
    .slice(0, 2)
    .join('')
    .toUpperCase();
}
