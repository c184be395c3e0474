import { expect, test } from 'vitest';
import { sanitizeString } from './sanitise';

test.each([
  ['GET http://nas.lan:8096/Items?ApiKey=1 failed', 'GET <url> failed'],
  ['connect to tv.example.org:80/live/anna/secret/3.ts failed', 'connect to <url> failed'],
  ['nas:8098/live/anna/secret/3.ts', '<url>'],
  ['url=http%3A%2F%2Ftv%2Flive%2Fanna%2Fsecret%2F3.ts', 'url=<url>'],
  ['video/mp4 by http/1.1', 'video/mp4 by http/1.1'],
  ['password = hunter2 then', '<secret> then'],
  ['Authorization: Bearer eyJhbGciOi.J9.x-y now', '<secret> now'],
  ['sent Bearer eyJhbGciOi', 'sent <secret>'],
  ['{"AccessToken":"d41d8cd9", "Pw": "two words"}', '{"<secret> "<secret>'],
  ["{'token': 'ab cd'}", "{'<secret>"],
  ['{\\"Pw\\":\\"x y\\"}', '{\\"<secret>'],
  ['mail anna@example.org please', 'mail <email> please'],
  ['ping 192.168.1.20:8096', 'ping <addr>'],
  ['open /storage/emulated/0/x.mp4', 'open <path>'],
  ['at C:\\Users\\anna\\film', 'at <path>'],
  ['via [fe80::1] and 12:34:56', 'via <addr> and 12:34:56'],
  ['from jellyfin.example.org:443 movie.mkv', 'from <host> <host>'],
  ['x'.repeat(100), `${'x'.repeat(79)}…`],
  [undefined, 'undefined'],
])('%s → %s', (text, expected) => expect(sanitizeString(text)).toBe(expected));

test.each(['x', 'a.', 'a-', '"', 'a.1 '])('a long text of %j takes no time', (part) => {
  const before = process.cpuUsage();
  sanitizeString(part.repeat(60_000));
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(100);
});
