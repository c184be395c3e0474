// @vitest-environment node
import { createPrivateKey, createPublicKey, diffieHellman, hkdfSync } from 'node:crypto';
import { expect, test } from 'vitest';
import { toBase64Url } from '@/basics/base64Url';
import { fillRandom } from '@/platform/random.web';
import { bytesOf, deriveKey, generateKeyPair, isPublicKey, open, seal } from './sealedBox';

const random = (count: number) => fillRandom(new Uint8Array(count));

test('two devices come to the same key, as Node does', () => {
  const [ana, ben] = [generateKeyPair(random), generateKeyPair(random)];
  const key = deriveKey(ana, ben.pub, '0a1b2c3d');
  expect(deriveKey(ben, ana.pub, '0a1b2c3d')).toEqual(key);
  expect(deriveKey(ben, ana.pub, '0a1b2c3e')).not.toEqual(key);

  const jwk = { kty: 'OKP', crv: 'X25519', x: ana.pub, d: toBase64Url(ana.priv) };
  const secret = diffieHellman({
    privateKey: createPrivateKey({ key: jwk, format: 'jwk' }),
    publicKey: createPublicKey({ key: { kty: 'OKP', crv: 'X25519', x: ben.pub }, format: 'jwk' }),
  });
  expect(Buffer.from(hkdfSync('sha256', secret, '0a1b2c3d', 'quorvane-meet/v1', 32))).toEqual(
    Buffer.from(key ?? []),
  );
});

test('a box opens with its key only, and whole', () => {
  const [key, other] = [random(32), random(32)];
  const box = seal(key, { ssid: 'Häfen ⚓', port: 5 }, random);
  expect(open(key, box)).toEqual({ ssid: 'Häfen ⚓', port: 5 });
  expect(open(other, box)).toBeNull();
  for (const place of [0, 20, box.length - 2]) {
    const letter = box[place] === 'A' ? 'B' : 'A';
    expect(open(key, box.slice(0, place) + letter + box.slice(place + 1))).toBeNull();
  }
  expect(open(key, toBase64Url(random(27)))).toBeNull();
});

test('keys that are none', () => {
  const { pub } = generateKeyPair(random);
  expect([pub, `${pub}=`, pub.slice(1), `!${pub.slice(1)}`, 5].map(isPublicKey)).toEqual([
    true,
    false,
    false,
    false,
    false,
  ]);
  expect(deriveKey(generateKeyPair(random), toBase64Url(new Uint8Array(32)), 's')).toBeNull();
  expect([bytesOf(''), bytesOf('A'), bytesOf('AA'), bytesOf('AB')]).toEqual([
    new Uint8Array(),
    null,
    new Uint8Array(1),
    null,
  ]);
});
