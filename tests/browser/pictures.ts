import { expect, type Page } from '@playwright/test';

/** Somebody's screen. */
type Viewer = { readonly page: Page };

/** Where the picture itself stands, in seconds, and when that was read, by the clock of this computer. */
export const look = ({ page }: Viewer) =>
  page.evaluate(() => {
    const video = document.querySelector('video');
    return {
      // No picture is like no other.
      time: video?.currentTime ?? Number.NaN,
      at: Date.now(),
      isPlaying: !!video && !video.paused && video.readyState > 2,
      rate: video?.playbackRate ?? 1,
      from: video?.src ?? '',
    };
  });

/** How far apart the pictures of two players are, in milliseconds. */
export async function apart(a: Viewer, b: Viewer): Promise<number> {
  const [one, other] = await Promise.all([look(a), look(b)]);
  const elapsed = one.isPlaying && other.isPlaying ? one.at - other.at : 0;
  return 1000 * (one.time - other.time) - elapsed;
}

/** All play, or all stand still, and their pictures are the same but for so many milliseconds. */
export const showTheSame = (
  viewers: readonly Viewer[],
  { isPlaying = true, within, timeout }: { isPlaying?: boolean; within: number; timeout: number },
) =>
  expect(async () => {
    const looks = await Promise.all(viewers.map(look));
    expect(looks.map((it) => it.isPlaying)).toEqual(viewers.map(() => isPlaying));
    const [first, ...others] = viewers;
    for (const other of others) expect(Math.abs(await apart(first as Viewer, other))).toBeLessThan(within);
  }).toPass({ timeout });
