import { expect, test } from 'vitest';
import type { SavedServer } from './book';
import {
  isStillAt,
  lentToken,
  noteServers,
  pictureUrl,
  requestHeader,
  socketUrl,
  streamUrl,
} from './gatekeeper';
import { keyOf } from './keys';

const OWN = 'https://den.example.org/media';
const FOUND = 'https://den.example.com';

test.each([
  ['typed', OWN, true],
  ['only found', FOUND, false],
  ["somebody else's", 'https://example.net', false],
])('whatever it is for, the key goes to an address that was %s: %s, %s', async (_, url, goes) => {
  const addresses = [
    { url: OWN, kind: 'external' },
    { url: FOUND, kind: 'external', found: true },
  ];
  noteServers([{ id: 'den', addresses } as SavedServer]);
  const key = keyOf('secret', 'den');
  const told = [
    await requestHeader(url, key),
    pictureUrl(`${url}/Items/1/Images/Primary`, key),
    streamUrl(`${url}/Videos/1/stream`, key),
    socketUrl(url, key),
    isStillAt(`${url}/Items/1/Download`, url, key) && 'secret',
    await lentToken(url, key),
  ];
  expect(told.map((it) => !!it && it.includes('secret'))).toEqual(Array(6).fill(goes));
});
