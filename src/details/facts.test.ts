import type { MediaStream } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import { filmFacts, videoFacts } from './facts';

test.each<[MediaStream, string]>([
  [{ Width: 3840, Height: 1600, VideoRangeType: 'SDR' }, '4K'],
  [{ Width: 1920, Height: 1080, VideoRangeType: 'HDR10' }, '1080p HDR10'],
  [{ Width: 1920, Height: 800, VideoRangeType: 'DOVI' }, '1080p Dolby Vision'],
  [{ Width: 1280, Height: 720, VideoRangeType: 'Unknown' }, '720p'],
  [{ Width: 1280 }, ''],
])('a picture of %o reads "%s"', (video, text) => {
  const facts = videoFacts({ MediaStreams: [{ Type: 'Audio' }, { Type: 'Video', ...video }] });
  expect(facts.filter(Boolean).join(' ')).toBe(text);
});

test('an e-book has no length, though its server gives it a second', () => {
  const book = { Type: 'Book', ProductionYear: 2011, RunTimeTicks: 1e7 } as const;
  expect(filmFacts(book).filter(Boolean)).toEqual(['2011']);
});
