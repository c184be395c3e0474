import type { Lineup } from './channels';
import { type Door, logoUrl } from './listings';
import { programmesFrom } from './programmes';

// What providers really send now and then. Everything here is meant to be wrong.

/** A byte order mark, mixed line ends, quotes that never close, names twice, and no line end at the end. */
export function* sloppyPlaylist(lineup: Lineup, door: Door): Generator<string> {
  yield '\ufeff#extm3u x-tvg-url=guide.xml, tvg-url="not an address,';
  yield `${door.url}/sloppy/guide.xml"\r\n\r\n#PLAYLIST: Everything\r`;
  for (const { id, name, group, guideId, logoSeed } of lineup.all(40)) {
    const url = `${door.url}/live/${door.username}/${door.password}/${id}.ts`;
    const logo = logoUrl(door, logoSeed);
    if (id % 7 === 0)
      yield `\n#EXTGRP:${group}\n#EXTINF:-1 tvg-logo=${logo},${name}, the best of it\r\n${url}`;
    else if (id % 7 === 1)
      yield `\n#EXTINF:-1 tvg-name="${name}" tvg-id='${guideId}',\n#EXTGRP: ${group} \n${url}`;
    else if (id % 7 === 2) yield `\n#EXTINF:-1 group-title="${group},${name}\n  ${url}  `;
    else if (id % 7 === 3) yield `\n${url}?name=bare`;
    else if (id % 7 === 4) yield `\n#EXTVLCOPT:http-user-agent="Sloppy/1"\n#EXTINF:-1,Same name\n${url}`;
    else if (id % 7 === 5) yield `\n#EXTINF:-1,Lost\n#EXTINF:0 tvg-chno="12a",${name}\n#KODIPROP:x=y\n${url}`;
    else yield `\r\n#EXTINF:-1 group-title="constructor" tvg-id="__proto__",constructor\r\n${url}`;
  }
}

/** Elements that never close, ends before their starts, bare ampersands, programmes twice and out of order. */
export function* sloppyGuide(lineup: Lineup, now: number): Generator<string> {
  yield '<tv><channel id="__proto__"><display-name>constructor</display-name></channel><channels/>';
  const stamp = (time: number) => new Date(time).toISOString().replace(/\D/g, '').slice(0, 12);
  for (const channel of lineup.all(40)) {
    const { guideId, name } = channel;
    yield `<channel id='${guideId}'><display-name lang="x">${name} & more</display-name><display-name><![CDATA[${name}]]></display-name></channel>`;
    for (const { title, start, stop } of programmesFrom(channel, now - 7_200_000, 9).reverse())
      yield `<programme channel='${guideId}' start="${stamp(start)}" stop="${stamp(stop)}"><title>${title} & Co</title></programme>` +
        `<programme channel="${guideId}" start="${stamp(stop)}" stop="${stamp(start)}"><title>Backwards</title></programme>` +
        `<programme channel="${guideId}" start="${stamp(start)}" stop="${stamp(stop)}"><title/></programme>`;
  }
  yield '<programme channel="open" start="2026';
}

/** The same list from a provider whose texts are numbers and whose numbers are texts. */
export const sloppyStreams = (lineup: Lineup): unknown[] => [
  null,
  'not a channel',
  ...[...lineup.all(40)].flatMap(({ id, name }) => [
    { stream_id: String(id), name: id % 5 ? ` ${name} ` : null, category_id: (id % 3) + 1, num: `${id}` },
    { stream_id: id, name: `${name} again` },
  ]),
  { name: 'No id' },
];
