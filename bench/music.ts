import type { Page } from '@playwright/test';
import { browserApp } from '../scripts/lib/browserApp';
import { startAddress } from '../tests/browser/forms';
import { pressLockScreen, recordLockScreen } from '../tests/browser/lockScreen';
import { ServerAccess } from '../tests/browser/serverAccess';
import { median, type Row } from './row';
import { scriptMs } from './scripts';

/** As the other benches: closer to a phone than the computer that runs this. */
const SLOWED = 4;
const RUNS = 5;
const HEARD_S = 60;
/** Time enough to make the next song ready. */
const NEAR_END_S = 50;
const ALBUM = 'Afterimage';

type Sound = { pressed: number; heard: number; source: string; silence: number };
const soundOf = (page: Page) => page.evaluate(() => (window as unknown as { sound: Sound }).sound);

/** Notes when a button was pressed last, when an <audio> then began, and how long nothing was heard at most. */
function listen(): void {
  const sound: Sound = { pressed: 0, heard: 0, source: '', silence: 0 };
  Object.assign(window, { sound });
  addEventListener(
    'pointerup',
    ({ timeStamp }) => Object.assign(sound, { pressed: timeStamp, heard: 0 }),
    true,
  );
  window.Audio = new Proxy(window.Audio, {
    construct(Element) {
      const element = new Element();
      element.addEventListener('playing', () => {
        if (!sound.heard) Object.assign(sound, { heard: performance.now(), source: element.currentSrc });
      });
      return element;
    },
  });

  // All that goes to the speakers goes through this counter as well.
  const counter = `registerProcessor('counter', class extends AudioWorkletProcessor {
    run = 0; longest = 0;
    constructor() { super(); this.port.onmessage = () => { this.run = this.longest = 0; }; }
    process([[samples]]) {
      const before = this.longest;
      for (const sample of samples ?? new Float32Array(128)) {
        this.run = Math.abs(sample) < 1e-4 ? this.run + 1 : 0;
        if (this.run > this.longest) this.longest = this.run;
      }
      if (this.longest > before) this.port.postMessage(this.longest / sampleRate * 1000);
      return true;
    }
  })`;
  const connect = AudioNode.prototype.connect as (this: AudioNode, to: AudioNode) => AudioNode;
  AudioNode.prototype.connect = function connectAndCount(this: AudioNode, to: AudioNode) {
    const { context } = this;
    if (to === context.destination) {
      const module = URL.createObjectURL(new Blob([counter], { type: 'text/javascript' }));
      void context.audioWorklet.addModule(module).then(() => {
        const node = new AudioWorkletNode(context, 'counter');
        node.port.onmessage = ({ data }) => Object.assign(sound, { silence: data });
        connect.call(this, node);
        Object.assign(window, {
          countSilence() {
            sound.silence = 0;
            node.port.postMessage(null);
          },
        });
      });
    }
    return connect.call(this, to);
  } as typeof AudioNode.prototype.connect;
}

async function firstSound(page: Page): Promise<{ ms: number; source: string }> {
  await page.waitForFunction(() => (window as unknown as { sound: Sound }).sound.heard > 0);
  const { pressed, heard, source } = await soundOf(page);
  return { ms: heard - pressed, source };
}

/** The same file in an <audio> alone, under an address that the browser's cache doesn't know. */
const bareAudio = (page: Page, source: string, run: number) =>
  page.evaluate(async (address) => {
    const begun = performance.now();
    const audio = new Audio(address);
    await new Promise((resolve) => {
      audio.onplaying = resolve;
      void audio.play();
    });
    const ms = performance.now() - begun;
    audio.removeAttribute('src');
    audio.load();
    return ms;
  }, `${source}&run=${run}`);

/** How soon a song is heard after the press, how close the next one follows, and what it costs meanwhile. */
export async function musicBench(): Promise<Row[]> {
  const app = await browserApp({ slowed: SLOWED });
  try {
    const { page } = await app.signedIn('phone');
    page.setDefaultTimeout(120_000);
    const bare = (await app.open('phone')).page;
    await bare.goto(`${app.serverUrl}/System/Ping`);
    await page.addInitScript(listen);
    await page.addInitScript(recordLockScreen);
    const server = await ServerAccess.signIn(app.serverUrl);
    const album = await server.find('MusicAlbum', ALBUM);
    const { Items } = await server.ask<{ Items: { RunTimeTicks: number }[] }>(
      `/Items?parentId=${album}&sortBy=IndexNumber`,
    );
    const seconds = (Items[0]?.RunTimeTicks ?? 0) / 1e7;
    await page.goto(startAddress('phone', `/item/${album}`));
    // By then the player's code has been fetched, as for anybody who looked around first.
    await page.waitForTimeout(10_000);
    const pressed: number[] = [];
    const alone: number[] = [];
    for (let run = 0; run < RUNS; run++) {
      await page.getByRole('button', { name: 'Play', exact: true }).first().click();
      const { ms, source } = await firstSound(page);
      pressed.push(ms);
      alone.push(await bareAudio(bare, source, run));
    }

    const script = await scriptMs(page, HEARD_S);

    const title = () => page.evaluate(() => navigator.mediaSession.metadata?.title);
    const first = await title();
    const expectFirst = async (stillThere: boolean) => {
      if (((await title()) === first) !== stillThere) throw new Error('The next song came at another time.');
    };
    await pressLockScreen(page, 'seekto', seconds - NEAR_END_S);
    await page.waitForTimeout(1000 * (NEAR_END_S - 10));
    await expectFirst(true);
    await page.evaluate(() => (window as unknown as { countSilence(): void }).countSilence());
    await page.waitForTimeout(15_000);
    await expectFirst(false);
    const { silence } = await soundOf(page);
    return [
      { name: 'Press to first sound', value: Math.round(median(pressed)), unit: 'ms', note: '' },
      { name: 'The same file in a bare <audio>', value: Math.round(median(alone)), unit: 'ms', note: '' },
      {
        name: 'Silence between two songs of an album',
        value: Math.round(silence * 10) / 10,
        unit: 'ms',
        note: 'the files themselves hold 3 to 4',
      },
      { name: `Scripts during ${HEARD_S} s of music`, value: Math.round(script), unit: 'ms', note: '' },
    ];
  } finally {
    await app.close();
  }
}
