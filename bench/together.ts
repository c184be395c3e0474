import { browserApp } from '../scripts/lib/browserApp';
import { apart } from '../tests/browser/pictures';
import { ServerAccess } from '../tests/browser/serverAccess';
import { Line, playTogether, Sofa } from '../tests/browser/sofa';
import { median, type Row } from './row';

const FILM = 'A Lantern for Ivo';
/** A call across a country, each way. */
const DELAY_MS = [5, 40] as const;
const WATCHED_S = 60;
const SETTLES_S = 10;
const LOOK_EVERY_MS = 250;

/** How near to each other the pictures of two players are that watch a film together through the server. */
export async function togetherBench(): Promise<Row[]> {
  const app = await browserApp({ gallery: true });
  try {
    const sit = async () => {
      const { page } = await app.signedIn('phone');
      return new Sofa(page, await Line.to(page, DELAY_MS)).sitDown();
    };
    const [ana, ben] = [await sit(), await sit()];
    const film = await (await ServerAccess.signIn(app.serverUrl)).findFilm(FILM);
    await ana.create();
    await ben.join((await ana.group())?.id ?? '');
    await ana.play(film, 600);
    await playTogether([ana, ben], 1000);
    const jumps = await Promise.all([ana.countJumps(), ben.countJumps()]);
    const begun = Date.now();
    const distances: { at: number; ms: number }[] = [];
    while (Date.now() - begun < WATCHED_S * 1000) {
      distances.push({ at: (Date.now() - begun) / 1000, ms: Math.abs(await apart(ana, ben)) });
      await ana.page.waitForTimeout(LOOK_EVERY_MS);
    }
    const worst = (from: number) => Math.max(...distances.filter(({ at }) => at > from).map(({ ms }) => ms));
    const row = (name: string, value: number, unit: string, note = ''): Row => ({
      name,
      value: Math.round(value),
      unit,
      note,
    });
    return [
      row(
        `Two players apart, over ${WATCHED_S} s`,
        median(distances.map(({ ms }) => ms)),
        'ms',
        'a picture lasts 40 ms',
      ),
      row(`At most, after the first ${SETTLES_S} s`, worst(SETTLES_S), 'ms'),
      row('At most in the beginning', worst(0), 'ms'),
      row(
        'Jumps that a viewer would see',
        (await Promise.all(jumps.map((count) => count()))).reduce((a, b) => a + b),
        '',
      ),
    ];
  } finally {
    await app.close();
  }
}
