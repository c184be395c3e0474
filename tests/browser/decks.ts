import type { Page } from '@playwright/test';

/** How much a music player's sound moves, for each 128 samples that it gave to the speakers. */
type Deck = number[];
type Recording = { decks: Deck[] /** Seconds of one value. */; step: number };

/** To run in the page before the app: keeps what each of its music players sounds like, by one clock. */
export function recordDecks(): void {
  const recording: Recording = { decks: [], step: 0 };
  Object.assign(window, { recording });
  const recorder = `registerProcessor('recorder', class extends AudioWorkletProcessor {
    last = 0; values = [];
    process([[samples]]) {
      let sum = 0;
      for (const sample of samples ?? []) { sum += (sample - this.last) ** 2; this.last = sample; }
      if (this.values.push(sum) === 64) {
        this.port.postMessage({ first: currentFrame / 128 - 63, values: this.values });
        this.values = [];
      }
      return true;
    }
  })`;
  const connect = AudioNode.prototype.connect as (this: AudioNode, to: AudioNode) => AudioNode;
  AudioNode.prototype.connect = function connectAndRecord(this: AudioNode, to: AudioNode) {
    const { context } = this;
    if (to === context.destination) {
      const deck: Deck = [];
      recording.decks.push(deck);
      recording.step = 128 / context.sampleRate;
      const module = URL.createObjectURL(new Blob([recorder], { type: 'text/javascript' }));
      void context.audioWorklet.addModule(module).then(() => {
        const node = new AudioWorkletNode(context, 'recorder');
        node.port.onmessage = ({ data: { first, values } }) => {
          for (const [i, value] of values.entries()) deck[first + i] = value;
        };
        connect.call(this, node);
      });
    }
    return connect.call(this, to);
  } as typeof AudioNode.prototype.connect;
}

export const recordingOf = (page: Page): Promise<Recording> =>
  page.evaluate(() => (window as unknown as { recording: Recording }).recording);

/** From when to when something of a deck was heard last, in seconds. */
export function lastHeard(deck: Deck, step: number): { from: number; to: number } {
  const to = deck.findLastIndex((value) => value > 0);
  // Songs hold no silence of a second.
  const second = Math.round(1 / step);
  let from = to;
  while (deck.slice(Math.max(0, from - second), from).some((value) => value > 0)) from--;
  return { from: from * step, to: to * step };
}

/** Where in its period a deck has its beats, in seconds, and how clear they are beside the rest. */
export function beatsOf(
  deck: Deck,
  step: number,
  { from, to, period }: { from: number; to: number; period: number },
): { phase: number; clarity: number } {
  const around = 6;
  const sum = (at: number) => deck.slice(at, at + around).reduce((all, value) => all + (value ?? 0), 0);
  const rise = (at: number) => Math.max(0, Math.log1p(300 * sum(at)) - Math.log1p(300 * sum(at - around)));
  const scores = Array.from({ length: Math.floor(period / step) }, (_, phase) => {
    const first = Math.ceil(from / period) * period + phase * step;
    let score = 0;
    for (let at = first; at < to; at += period) score += rise(Math.round(at / step));
    return score;
  });
  const best = Math.max(...scores);
  const usual = scores.reduce((all, score) => all + score, 0) / scores.length;
  return { phase: scores.indexOf(best) * step, clarity: best / usual };
}
