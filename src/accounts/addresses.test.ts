import { expect, test } from 'vitest';
import {
  addAddress,
  classifyAddress,
  guessKind,
  moveAddress,
  normalizeServerUrl,
  prefixOf,
  sameServerId,
  sameUrl,
  serverUrlCandidates,
  subnetHosts,
  wifiPreference,
} from './addresses';

test.each([
  ['HTTPS://192.168.1.5:8096/Web/index.html?x=1', 'https://192.168.1.5:8096'],
  [' http://Media.Example.org/Jellyfin/web/ ', 'http://media.example.org/Jellyfin'],
  ['http://[fd12::1]:8096/', 'http://[fd12::1]:8096'],
  ['http://mara:secret@attic.lan', null],
  ['http://:8096', null],
  ['http://192.168.1.5:80960', null],
  ['http://', null],
  ['attic.lan', null],
  ['http://0x10[::1]', null],
])('%s is the base URL %s', (typed, url) => {
  expect(normalizeServerUrl(typed)).toBe(url);
});

test('whoever sends a long run of slashes keeps nobody waiting', () => {
  const endless = `http://attic${'/'.repeat(300_000)}x`;
  expect(normalizeServerUrl(endless)).toBe(endless);
});

test('a typed host is tried over https first', () => {
  expect(serverUrlCandidates('Attic:8096')).toEqual(['https://attic:8096', 'http://attic:8096']);
  expect(serverUrlCandidates('http://attic')).toEqual(['http://attic']);
  expect(['my server', '', 'ftp://attic', 'a@b'].flatMap(serverUrlCandidates)).toEqual([]);
});

test('one address or server in two spellings', () => {
  expect(sameUrl('HTTP://Attic/Media/', 'http://attic/Media')).toBe(true);
  expect(sameUrl('http://attic/Media', 'http://attic/media')).toBe(false);
  expect(sameServerId('5B1D-3c', '5b1d3c')).toBe(true);
  expect(sameServerId('', '')).toBe(false);
});

test('a list keeps one entry for each address, in the order of the user', () => {
  const list = addAddress(addAddress([], 'http://attic'), 'https://a.example.org');
  expect(list.map((it) => it.kind)).toEqual(['internal', 'external']);
  expect(addAddress(list, 'http://ATTIC/')).toEqual(list);
  expect(moveAddress(list, 0, 1).map((it) => it.url)).toEqual(['https://a.example.org', 'http://attic']);
  expect(moveAddress(list, 0, 2)).toEqual(list);
});

test.each([
  ['localhost', 'loopback'],
  ['http://[::1]:8096', 'loopback'],
  ['http://127.0.0.9/x', 'loopback'],
  ['attic', 'lan'],
  ['attic.local.', 'lan'],
  ['http://10.1.2.3:8096', 'lan'],
  ['172.31.0.1', 'lan'],
  ['169.254.3.4', 'lan'],
  ['http://[fd12::1]', 'lan'],
  ['100.100.1.1', 'tailscale'],
  ['attic.tail1234.ts.net', 'tailscale'],
  ['http://[fd7a:115c:a1e0::5]', 'tailscale'],
  ['100.128.0.1', 'public'],
  ['172.32.0.1', 'public'],
  ['https://user@media.example.org/a', 'public'],
  ['http://[2001:db8::1]', 'public'],
  ['', 'public'],
])('%s is %s', (host, kind) => {
  expect(classifyAddress(host)).toBe(kind);
  expect(guessKind(host)).toBe(kind === 'lan' || kind === 'loopback' ? 'internal' : 'external');
});

test('prefix of a length or a netmask', () => {
  const values = ['255.255.252.0', '255.0.255.0', '/24', 33, '0.0.0.0', '255.255.255.255', 'x'];
  expect(values.map(prefixOf)).toEqual([22, null, 24, null, 0, 32, null]);
});

test('a local network is scanned from the nearest neighbours on', () => {
  const home = subnetHosts('192.168.1.10', 24);
  expect(home?.hosts.slice(0, 3)).toEqual(['192.168.1.9', '192.168.1.11', '192.168.1.8']);
  expect(home?.hosts).toHaveLength(253);
  expect(subnetHosts('192.168.1.10', 16)?.hosts).toHaveLength(1021);
  expect(subnetHosts('192.168.1.10', 31)).toBeNull();
  expect(subnetHosts('8.8.8.8', 24)).toBeNull();
});

test('the Wi-Fi rule says which addresses come first', () => {
  const rule = { enabled: true, ssids: [' Home ', ''] };
  const preference = (type: string, ssid: string | null = null) => wifiPreference(rule, { type, ssid });
  expect(preference('wifi', 'Home')).toBe('internal');
  expect(preference('wifi', 'Cafe')).toBe('external');
  expect(preference('cellular')).toBe('external');
  expect([preference('wifi'), preference('ethernet')]).toEqual([null, null]);
  expect(wifiPreference({ enabled: true, ssids: [' '] }, { type: 'cellular', ssid: null })).toBeNull();
  expect(wifiPreference({ ...rule, enabled: false }, { type: 'cellular', ssid: null })).toBeNull();
});
