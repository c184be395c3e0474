/*
 * Turns a short table of films into the videos the extension serves, and spins a long archive out
 * of the same rows. Each row becomes a Video, its extras are laid over it by id, and the archive
 * then repeats the finished videos under new ids and titles. Everything is built once on load, and
 * findVideo looks in both lists.
 */
import type { Look } from '../art/look';

export type Video = {
  id: string;
  title: string;
  by: string;
  minutes: number;
  look: Look;
  text: string;
  /** Part of it already seen. */
  progress?: number;
  badge?: string;
};

type Row = [id: string, title: string, by: string, minutes: number, look: Look, text: string];

const SHORTS: Row[] = [
  [
    'tide-clock',
    'The Tide Clock',
    'Maren Holt',
    14,
    'sea dawn',
    'A clock maker builds one that runs on the tide, and is late for everything else.',
  ],
  [
    'net-loft',
    'Night in the Net Loft',
    'Ivo Sand',
    22,
    'house night',
    'Three cousins, one lamp, and a story that has lost its ending.',
  ],
  ['kelp', 'Kelp', 'Oona Reed', 9, 'sea green', 'Nine minutes under water, with one breath of music.'],
  [
    'last-ferry',
    'Last Ferry to Skerry',
    'Maren Holt',
    31,
    'coast dusk',
    'It leaves at six. Nobody has told the dog.',
  ],
  [
    'weather-house',
    'The Weather House',
    'Pell Arden',
    18,
    'coast storm',
    'A woman writes down the weather every day. One day it answers.',
  ],
  [
    'bell-buoy',
    'Bell Buoy No. 7',
    'Ivo Sand',
    12,
    'sea fog',
    'Somebody has to paint it. Somebody always has.',
  ],
  ['salt-road', 'Along the Salt Road', 'Oona Reed', 27, 'road gold', 'A postwoman’s last round, by bicycle.'],
  [
    'lantern',
    'How to Mend a Lantern',
    'Pell Arden',
    11,
    'room gold',
    'With wire, patience, and an uncle who knows better.',
  ],
  ['gulls', 'A Parliament of Gulls', 'Maren Holt', 8, 'sky day', 'The minutes of the meeting, read aloud.'],
  ['ice-well', 'The Ice Well', 'Ivo Sand', 19, 'snow blue', 'Under the fish market lies a winter from 1911.'],
];

/**
 * Extras by video id, spread last in VIDEOS, so a member given here wins over the one from the
 * row. An id without a row has no effect.
 */
const MORE: Partial<Record<string, Partial<Video>>> = {
  'net-loft': { progress: 0.4 },
  kelp: { badge: 'New' },
  'weather-house': { badge: 'New' },
  'salt-road': { progress: 0.85 },
};

export const VIDEOS: Video[] = SHORTS.map(([id, title, by, minutes, look, text]) => ({
  id,
  title,
  by,
  minutes,
  look,
  text,
  ...MORE[id],
}));

const ARCHIVE_LENGTH = 2000;

/** Every evening's broadcast since the station opened: more than a list shows at once. */
export const ARCHIVE: Video[] = Array.from({ length: ARCHIVE_LENGTH }, (_, at) => {
  // The ten videos take turns, so place 12 borrows text, look and length from place 2, which is
  // Kelp.
  const video = VIDEOS[at % VIDEOS.length] as Video;
  // Counts down so that the newest evening comes first: place 0 is evening 2000, place 1999 is
  // evening 1.
  const number = ARCHIVE_LENGTH - at;
  return {
    ...video,
    id: `evening-${number}`,
    title: `Evening ${number}`,
    badge: undefined,
    progress: undefined,
  };
});

/**
 * An unknown id walks through both lists before it gives undefined.
 */
export const findVideo = (id: string): Video | undefined =>
  VIDEOS.find((video) => video.id === id) ?? ARCHIVE.find((video) => video.id === id);
