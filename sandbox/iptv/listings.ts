/*
 * Writes the two long texts of a provider, an M3U playlist and an XMLTV guide, piece by piece, and
 * builds the addresses of logos and posters. `playlist` and `guide` are generators that do their
 * work only as they are read. `streamOf` reads such a generator on demand and turns its texts into
 * a stream of bytes, so neither text is ever whole in memory.
 */
import type { Lineup } from './channels';
import type { Catalogue } from './films';
import { dayOf, daysAround } from './programmes';

// The long texts: a playlist and a guide, made while they are sent.

/** What a plain provider puts into every address. */
export type Door = { url: string; username: string; password: string };

/**
 * Encoding keeps a slash or a question mark in a name or password from changing the shape of the
 * path.
 */
const pathOf = ({ username, password }: Door) =>
  `${encodeURIComponent(username)}/${encodeURIComponent(password)}`;
/**
 * The path brings its own leading slash, so `url` has to come without one at the end.
 */
export const logoUrl = ({ url }: Door, seed: string) => `${url}/logos/${encodeURIComponent(seed)}.png`;
export const posterUrl = ({ url }: Door, kind: 'film' | 'series', id: number, type = 'Primary') =>
  `${url}/art/${kind}/${id}/${type}.jpg`;

/**
 * Pads season and episode, as in S01E03. A special becomes S00E01.
 */
const two = (n: number) => String(n).padStart(2, '0');

/**
 * Channels come first, then films, then the episodes of each series. Each entry is an info line
 * followed by its address.
 */
export function* playlist(lineup: Lineup, catalogue: Catalogue, door: Door): Generator<string> {
  yield `#EXTM3U url-tvg="${door.url}/guide.xml.gz"\n`;
  for (const { id, name, group, guideId, hasGuideId, logoSeed, archiveDays } of lineup.all()) {
    // Channels without a guide id leave the attribute out altogether, as do those with no archive
    // days just below.
    const guide = hasGuideId ? ` tvg-id="${guideId}"` : '';
    const days = archiveDays ? ` catchup="default" catchup-days="${archiveDays}"` : '';
    // Channels whose id divides by three are offered as m3u8, the others as ts: 3 is m3u8, 4 is
    // ts.
    const url = `${door.url}/live/${pathOf(door)}/${id}.${id % 3 ? 'ts' : 'm3u8'}`;
    yield `#EXTINF:-1${guide} tvg-chno="${id}" tvg-logo="${logoUrl(door, logoSeed)}"${days} group-title="${group}",${name}\n${url}\n`;
  }
  for (const { id, name, year, category, ext } of catalogue.films())
    yield `#EXTINF:-1 tvg-logo="${posterUrl(door, 'film', id)}" group-title="Films: ${category}",${name} (${year})\n${door.url}/movie/${pathOf(door)}/${id}.${ext}\n`;
  for (const { id, name, category, episodes } of catalogue.series)
    for (const episode of episodes)
      yield `#EXTINF:-1 tvg-logo="${posterUrl(door, 'series', id)}" group-title="Series: ${category}",${name} S${two(episode.season)}E${two(episode.number)} - ${episode.title}\n${door.url}/series/${pathOf(door)}/${episode.id}.mp4\n`;
}

/**
 * The ampersand must go first. Otherwise the one in a fresh `&lt;` would be escaped again.
 */
const escaped = (text: string) => text.replace(/&/g, '&amp;').replace(/</g, '&lt;');

/** "20260101103000 +0000" */
const stamp = (time: number) => `${new Date(time).toISOString().replace(/\D/g, '').slice(0, 14)} +0000`;

/**
 * Lists all guided channels before the first programme, then writes each channel's days in order.
 * `now` only decides which days are covered.
 */
export function* guide(lineup: Lineup, now: number): Generator<string> {
  yield '<?xml version="1.0" encoding="UTF-8"?>\n<!DOCTYPE tv SYSTEM "xmltv.dtd">\n<tv generator-info-name="Aerial">\n';
  for (const { guideId, name } of lineup.all(lineup.guided))
    yield `  <channel id="${escaped(guideId)}">\n    <display-name>${escaped(name)}</display-name>\n  </channel>\n`;
  const days = daysAround(now);
  for (const channel of lineup.all(lineup.guided)) {
    const id = escaped(channel.guideId);
    for (const day of days)
      for (const { title, about, start, stop } of dayOf(channel, day)) {
        const more = about ? `\n    <desc lang="en">${escaped(about)}</desc>` : '';
        yield `  <programme start="${stamp(start)}" stop="${stamp(stop)}" channel="${id}">\n    <title lang="en">${escaped(title)}</title>${more}\n    <category lang="en">${channel.genre}</category>\n  </programme>\n`;
      }
  }
  yield '</tv>\n';
}

/**
 * Measured in characters of the string. Encoded as UTF-8, a piece can be larger.
 */
const PIECE = 65_536;

/** Sends texts as fast as the other side takes them. */
export const streamOf = (texts: Iterable<string>): ReadableStream<Uint8Array> => {
  // Kept outside `pull`, so each call goes on where the last one stopped.
  const rest = texts[Symbol.iterator]();
  const encoder = new TextEncoder();
  return new ReadableStream({
    pull(controller) {
      let piece = '';
      // Gathers many short texts into one piece, so the reader isn't handed a chunk for each line.
      // The last text is added whole, so a piece may exceed the limit.
      while (piece.length < PIECE) {
        const { done, value } = rest.next();
        if (done) {
          // The remainder has to be sent before closing, as a closed stream takes nothing more.
          // With no texts at all, the stream just closes.
          if (piece) controller.enqueue(encoder.encode(piece));
          controller.close();
          return;
        }
        piece += value;
      }
      controller.enqueue(encoder.encode(piece));
    },
  });
};
