import { expect, test } from 'vitest';
import { type XmltvOptions, XmltvWindowParser } from './xmltv';
import { decodeXml, parseXmltvTime } from './xmltvTexts';

const at = (clock: string) => Date.parse(`2026-03-01T${clock}Z`);
const stamp = (clock: string) => `20260301${clock.replace(':', '')}00 +0000`;
const programme = (from: string, to: string, title = `<title>${from}</title>`, channel = 'a') =>
  `<programme start="${stamp(from)}" stop="${stamp(to)}" channel="${channel}">${title}</programme>`;

function parse(text: string, options: Partial<XmltvOptions> = {}, piece = text.length) {
  const parser = new XmltvWindowParser({ from: at('10:00'), to: at('16:00'), ...options });
  for (let from = 0; from < text.length; from += piece) parser.push(text.slice(from, from + piece));
  const { channels } = parser.end();
  const titles = Object.entries(channels).map(([id, list]) => [id, list.map(({ title }) => title)]);
  return { titles: Object.fromEntries(titles), channels, names: parser.names, looks: parser.looksLikeXmltv };
}

test('the first four programmes of the window stay, whatever their order', () => {
  const list = ['16:00 17:00', '13:00 14:00', '09:00 10:00', '12:00 13:00', '09:30 10:30', '11:00 12:00'];
  const text = [...list, '14:00 15:00', '12:00 15:00'].map((times) =>
    programme(...(times.split(' ') as [string, string])),
  );
  expect(parse(text.join('')).titles).toEqual({ a: ['09:30', '11:00', '12:00', '13:00'] });
});

test('channels without a guide id are found by the names in the guide', () => {
  const named = (id: string, name: string) =>
    `<channel id="${id}"><display-name lang="x">${name}</display-name></channel>`;
  const text = `<tv>${named('a', ' News &amp; More ')}${named('b', 'Other')}${named('__proto__', 'constructor')}<channels>`;
  const programmes = programme('11:00', '12:00') + programme('11:00', '12:00', '', 'b');
  const keep = new Set<string>();
  const { titles, names } = parse(text + programmes, { keep, matchNames: new Set(['news & more']) });
  expect(titles).toEqual({ a: ['11:00'] });
  expect(names.get('constructor')).toBe('__proto__');
});

test('it makes no difference how a text is cut up', () => {
  const text = `<?xml?><tv >${programme('11:00', '12:00', '<title>A &amp;lt; B</title><desc><![CDATA[<b>&amp;</b>]]></desc>')}${programme('12:00', '13:00', '<title/>')}</tv>`;
  const whole = parse(text);
  expect(whole.channels.a).toMatchObject([
    { title: 'A &lt; B', description: '<b>&amp;</b>' },
    { title: 'No title' },
  ]);
  for (const piece of [1, 7, 50]) expect(parse(text, {}, piece)).toEqual(whole);
});

test('an element that never closes costs nothing but itself', () => {
  const filler = 'x'.repeat(3_000_000);
  const open = '<channel id="b"><display-name>B</display-name>';
  const text = `<tv>${open}${programme('11:00', '12:00')}<programme ${filler}${programme('12:00', '13:00')}${open}${filler}${programme('13:00', '14:00')}`;
  expect(parse(text, {}, 65_536).titles).toEqual({ a: ['11:00', '12:00', '13:00'] });
  expect(parse('<html><channelling/></html>').looks).toBe(false);
});

test.each([
  ['20240301120000 +0200', '10:00'],
  ['202403011200', '12:00'],
  ['20240301120000 -01:30', '13:30'],
  [' 20240301120000 CET', '12:00'],
])('the time %s', (written, clock) => {
  expect(parseXmltvTime(written)).toBe(Date.parse(`2024-03-01T${clock}Z`));
  expect(parseXmltvTime('tomorrow')).toBeNaN();
});

test('entities are resolved once', () => {
  expect(decodeXml('&amp;lt; &#65;&#x42; &what; &#9999999; <![CDATA[&lt;]]> <![CDATA[open &gt;')).toBe(
    '&lt; AB &what; &#9999999; &lt; <![CDATA[open >',
  );
});
