import { beforeEach, expect, test, vi } from 'vitest';
import type { MadeUpPlayer } from '../../tests/unit/madeUpPlayer';
import { Deck, type DeckEvent } from './deck';
import { AudioMixer } from './mixer';

const platform = await vi.hoisted(async () => (await import('../../tests/unit/madeUpPlayer')).madeUpMusic());
vi.mock('@/platform/music', () => platform);

let mixer: AudioMixer;
let told: DeckEvent[];
const track = (key: string, offset = 0) => ({ key, uri: `http://den/${key}`, offset });
const [a, b, c] = [track('a'), track('b'), track('c')];
/** The players in the order in which the decks first needed them. */
const player = (at = 0) => platform.players[at] as MadeUpPlayer;
const last = <Type extends DeckEvent['type']>(type: Type) =>
  told.findLast((event): event is DeckEvent & { type: Type } => event.type === type);

beforeEach(() => {
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date', 'performance'],
  });
  platform.players.length = 0;
  told = [];
  mixer = new AudioMixer(() => new Deck());
  mixer.subscribe((event) => told.push(event));
  return () => vi.useRealTimers();
});

test('a song follows the other in one player, and the last one ends', () => {
  mixer.load(a, b, 0, true);
  player().load();
  player().finish();
  expect(last('track')).toMatchObject({ key: 'b', previousKey: 'a' });
  mixer.setNext(c);
  mixer.setNext(c);
  expect([player().uris, mixer.nextKey]).toEqual([[a.uri, b.uri, c.uri], 'c']);
  mixer.setNext(null);
  player().finish();
  expect(last('ended')).toBeTruthy();
});

test('a paused song that is moved while it loads comes to stand there', () => {
  mixer.load(a, null, 0, false);
  mixer.seekTo(135);
  player().load();
  expect(last('status')).toMatchObject({ position: 135, loaded: true });
});

test('a song that is to go on in its middle, and is moved while it loads, plays from there', async () => {
  mixer.load(a, null, 95, true);
  mixer.seekTo(65);
  player().load();
  await vi.advanceTimersByTimeAsync(0);
  expect([player().wantsPlay, player().time, mixer.position]).toEqual([true, 65, 65]);
});

test('until the player stands where a song was left, that place is the one that counts', async () => {
  mixer.load(a, null, 95, true);
  // This player begins at the beginning, and takes its time to get there.
  const arrive: (() => void)[] = [];
  vi.spyOn(player(), 'seekTo').mockImplementation((seconds) => {
    player().time = seconds;
    return new Promise((resolve) => arrive.push(resolve));
  });
  player().time = 0;
  player().load();
  expect([mixer.position, last('status')?.position, last('status')?.playing]).toEqual([95, 95, true]);
  expect(player().plays).toBe(0);
  mixer.pause();
  mixer.play();
  mixer.seekTo(120);
  player().reach(3);
  expect(mixer.position).toBe(120);
  for (const there of arrive) there();
  await vi.advanceTimersByTimeAsync(0);
  player().reach(121);
  expect([player().plays, mixer.position]).toEqual([1, 121]);
});

test('a song can be skipped while it still loads', () => {
  for (const start of [0, 95]) {
    mixer.load(a, b, start, true);
    mixer.next();
    mixer.play();
    player().load();
    player().reach(10);
    expect([mixer.currentKey, player().wantsPlay, last('status')?.position]).toEqual(['b', true, 10]);
  }
});

test('a converted stream begins inside its song', () => {
  mixer.load(track('a', 30), null, 30, true);
  player().load();
  expect([player().plays, player().time, mixer.position]).toEqual([1, 0, 30]);
  mixer.seekTo(50);
  expect(player().time).toBe(20);
});

test('what the player still tells of the last song is not taken for the new one', () => {
  mixer.load(a, null, 0, true);
  player().load();
  player().reach(118);
  mixer.load(b, c, 0, true);
  told = [];
  // The last song was over at this very moment.
  player().next();
  player().index = 0;
  player().loaded = true;
  player().reach(118);
  expect([told, mixer.position]).toEqual([[], 0]);
  player().reach(0.2);
  expect(last('status')?.position).toBe(0.2);
});

test('a player that stays silent is told again, but not for ever', () => {
  mixer.load(a, null, 0, false);
  player().deaf = true;
  mixer.play();
  player().load();
  vi.advanceTimersByTime(60_000);
  expect(player().plays).toBe(4);
  player().deaf = false;
  mixer.play();
  player().tellStatus();
  mixer.pause();
  mixer.play();
  vi.advanceTimersByTime(60_000);
  expect(player().plays).toBe(6);
});

test('the next song comes in over the end of this one', () => {
  mixer.setVolume(0.8);
  mixer.load(a, null, 0, true);
  player().load();
  mixer.setNext(b, true);
  player(1).load();
  expect([player(1).wantsPlay, player(1).volume, mixer.nextKey]).toEqual([false, 0, 'b']);
  player().reach(194);
  expect(mixer.startOverlap(8)).toBe(true);
  expect(last('track')).toMatchObject({ key: 'b', previousKey: 'a', overlap: true });
  // Only six seconds are left.
  vi.advanceTimersByTime(3000);
  const [out, into] = [player().volume, player(1).volume];
  expect(out).toBeCloseTo(into, 1);
  expect(out ** 2 + into ** 2).toBeCloseTo(0.64);
  mixer.setNext(c, true);
  vi.advanceTimersByTime(3100);
  player().load();
  expect([player(1).volume, player().song, player().volume, mixer.cuedKey]).toEqual([0.8, c.uri, 0, 'c']);
});

test('a pause, a seek or another song ends the overlap at once', () => {
  for (const end of [() => mixer.pause(), () => mixer.seekTo(3), () => mixer.load(c, null, 0, true)]) {
    mixer.load(a, null, 0, true);
    mixer.setNext(b, true);
    const [going, coming] = [...platform.players].sort((x) => (x.song === a.uri ? -1 : 1)) as [
      MadeUpPlayer,
      MadeUpPlayer,
    ];
    mixer.startOverlap(4);
    vi.advanceTimersByTime(1000);
    end();
    expect([going.uris, coming.volume]).toEqual([[], 1]);
  }
});

test('a cued song takes over when this one ends early', () => {
  mixer.load(a, null, 0, true);
  player().load();
  mixer.setNext(b, true);
  player(1).load();
  player().finish();
  expect([last('ended'), last('track')?.key, player(1).wantsPlay, player(1).volume]).toEqual([
    undefined,
    'b',
    true,
    1,
  ]);
});

test('a mix begins at its moment, and its song is kept on the beat and then let go', () => {
  const grid = { beatA: 0, periodA: 0.5, beatB: 0, periodB: 0.6, rate: 1.2 };
  mixer.load(a, null, 0, true);
  player().load();
  mixer.setNext(b, true, 6);
  player(1).load();
  player().reach(178.5);
  const timing = { kind: 'beat' as const, startA: 180, startB: 6, seconds: 8, grid };
  expect([mixer.armMix(timing), mixer.armMix(timing), mixer.beatArmed]).toEqual([true, false, true]);
  vi.advanceTimersByTime(1490);
  expect(last('track')).toBeUndefined();
  vi.advanceTimersByTime(20);
  expect([last('track')?.key, player(1).wantsPlay, player(1).rate]).toEqual(['b', true, 1.2]);

  // It was heard 40 ms late.
  const play = (seconds: number, late: number) => {
    player().time = 180 + seconds;
    player(1).time = 6 + (seconds - late) * 1.2;
    vi.advanceTimersByTime(250);
  };
  play(0.25, 0.04);
  expect(player(1).rate).toBeCloseTo(1.2 * (1 + 0.04 / 1.5), 3);
  for (const at of [0.5, 0.75]) play(at, 0);
  expect(player(1).rate).toBe(1.2);
  vi.advanceTimersByTime(8000);
  expect(player(1).rate).toBeLessThan(1.2);
  vi.advanceTimersByTime(4000);
  expect([player(1).rate, player(1).volume, player().uris]).toEqual([1, 1, []]);

  // The next one is told so much earlier.
  mixer.setNext(c, true, 0);
  player().load();
  player(1).reach(100);
  mixer.armMix({ kind: 'point', startA: 101, startB: 0, seconds: 8 });
  vi.advanceTimersByTime(965);
  expect(last('track')?.key).toBe('c');
});

test('a mix that is too late is none, and a pause takes it back', () => {
  const timing = { kind: 'point' as const, startA: 100, startB: 0, seconds: 8 };
  mixer.load(a, null, 0, true);
  player().load();
  mixer.setNext(b, true);
  player().reach(101.2);
  expect(mixer.armMix(timing)).toBe(false);
  player().reach(99);
  expect(mixer.armMix(timing)).toBe(true);
  mixer.pause();
  vi.advanceTimersByTime(2000);
  expect([mixer.beatArmed, last('track')]).toEqual([false, undefined]);
});

test('where timers stand still, a mix still goes on by what the players tell', () => {
  mixer.load(a, null, 0, true);
  player().load();
  mixer.setNext(b, true);
  player(1).load();
  player().reach(190);
  mixer.startOverlap(8);
  vi.setSystemTime(Date.now() + 4000);
  player(1).reach(4);
  expect(player(1).volume).toBeCloseTo(Math.SQRT1_2);
  vi.setSystemTime(Date.now() + 5000);
  player(1).reach(9);
  expect([player(1).volume, player().uris]).toEqual([1, []]);
});
