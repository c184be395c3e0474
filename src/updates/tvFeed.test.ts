import { expect, test, vi } from 'vitest';
import { parseTvFeed, readFeed, tvApkName, tvOffer } from './tvFeed';

const ADDRESS = 'https://releases.example/quorvane/android-tv/latest.json';
const sha256 = 'A1'.repeat(32);
const good = { versionName: ' v1.4.0-beta+2 ', versionCode: 140, url: 'new.apk', sha256, size: 5, notes: 7 };

test('a feed names a package beside it', () => {
  const feed = parseTvFeed({ ...good, minVersionCode: 120 }, ADDRESS);
  expect(feed).toMatchObject({
    url: 'https://releases.example/quorvane/android-tv/new.apk',
    sha256: sha256.toLowerCase(),
    notes: null,
  });
  expect([tvOffer(feed, 119).required, tvOffer(feed, 120).required]).toEqual([true, false]);
  expect(tvApkName({ ...feed, versionName: '../1.0+x' })).toBe('quorvane-tv-.._1.0_x-140.apk');
});

test.each([
  [[], 'The update feed is not valid.'],
  [{ ...good, versionName: '1.4' }, 'The update feed has no valid version.'],
  [{ ...good, versionCode: '140' }, 'The update feed has no valid build number.'],
  [{ ...good, url: ' ' }, 'The update feed has no download address.'],
  [{ ...good, url: 'https://:x' }, 'The download address is not valid.'],
  [{ ...good, url: 'http://releases.example/new.apk' }, 'The download address must use HTTPS.'],
  [{ ...good, sha256: sha256.slice(1) }, 'The update feed has no valid checksum.'],
  [{ ...good, size: 0.5 }, 'The update feed has no valid size.'],
  [{ ...good, minVersionCode: 0 }, 'The update feed has a bad minVersionCode.'],
])('%j is refused: %s', (document, message) => {
  expect(() => parseTvFeed(document, ADDRESS)).toThrow(message);
});

test('a server that refuses, babbles or hangs is told apart', async () => {
  const from = (answer: Response) => readFeed(ADDRESS, async () => answer);
  await expect(from(new Response('', { status: 404 }))).rejects.toThrow('The update server answered 404.');
  await expect(from(new Response('<html>'))).rejects.toThrow('The update feed is not valid.');
  vi.useFakeTimers();
  const silent: typeof fetch = (_, options) =>
    new Promise((_resolve, reject) =>
      options?.signal?.addEventListener('abort', () => reject(new Error('x'))),
    );
  const asked = expect(readFeed(ADDRESS, silent)).rejects.toThrow('The update server did not answer.');
  await vi.advanceTimersByTimeAsync(15_000);
  await asked;
  vi.useRealTimers();
});
