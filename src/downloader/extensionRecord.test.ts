import { expect, test } from 'vitest';
import { extensionDir, mediaFileName } from './extensionRecord';

test('each title has a folder of its own, the same on every device', () => {
  expect(extensionDir('demo', 'ep 1/2')).toBe('downloads/ext-demo-ep_1_2-1optpdu');
  const long = ['a', 'b'].map((end) => extensionDir('demo', `${'../'.repeat(40)}${end}`));
  expect(new Set(long).size).toBe(2);
  for (const dir of long) expect(dir).toMatch(/^downloads\/ext-[\w.-]{1,60}-\w+$/);
});

test.each([
  ['mkv', 'f.mp4', 'media.mkv'],
  [undefined, 'f.WEBM?x=1', 'media.webm'],
  ['mpeg', 'f', 'media.mpg'],
  ['matroska', 'f.mkv', 'media.mp4'],
  [undefined, 'f', 'media.mp4'],
])('a file in %s from %s is %s', (container, file, name) => {
  expect(mediaFileName({ container, url: `https://site.example/${file}` })).toBe(name);
});
