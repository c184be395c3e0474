import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { initialPlayerState, setPlayerState } from '@/playback/store';
import { realTimers } from '@/together/timers';
import { decode, encode, type NearbyMessage, type SharedItem } from '@/together/wire';
import type { PlayerPort, QueueBinding } from '../playerPort';
import { Follower, type GuestHello } from './follower';
import { HostRoom, type RoomMedia } from './hostRoom';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const WAY_MS = 20;
const item: SharedItem = { id: 'vanta', name: 'Vanta', type: 'Movie' };

/** A player whose place follows from the time that has passed. */
class Player implements PlayerPort {
  private at = 0;
  private since: number | null = null;
  rate = 1;
  loads = false;
  private listener: (loads: boolean) => void = () => {};
  constructor(readonly song: { key: string } | null = null) {}
  position = () => this.at + (this.since === null ? 0 : ((Date.now() - this.since) / 1000) * this.rate);
  isPlaying = () => this.since !== null;
  isBuffering = () => this.loads;
  private put(at: number, plays: boolean) {
    this.at = at;
    this.since = plays ? Date.now() : null;
  }
  play = () => this.put(this.position(), true);
  pause = () => this.put(this.position(), false);
  seek = (to: number) => this.put(to, this.isPlaying());
  setRate = (rate: number) => {
    this.put(this.position(), this.isPlaying());
    this.rate = rate;
  };
  track = () => this.song?.key ?? null;
  onBuffering = (listener: (loads: boolean) => void) => {
    this.listener = listener;
    return () => {
      this.listener = () => {};
    };
  };
  load(loads: boolean) {
    this.loads = loads;
    this.listener(loads);
  }
  dispose() {}
}

const film = (player: PlayerPort, id = item.id): RoomMedia => ({
  kind: 'video',
  item: { ...item, id },
  stream: null,
  queue: null,
  player,
});

/** A host and its guests, each message 20 ms on its way; a guest's clock is a minute ahead. */
function open(media: RoomMedia | null = film(new Player())) {
  const guests = new Map<string, (message: NearbyMessage) => void>();
  const heard = { pick: vi.fn(), dropped: vi.fn(), speakerLeft: vi.fn() };
  const carry = (message: NearbyMessage, act: (message: NearbyMessage) => void) => {
    const sent = decode(encode(message));
    if (!sent) throw new Error(`not understood: ${message.t}`);
    setTimeout(() => act(sent), WAY_MS);
  };
  const room = new HostRoom(
    { sessionId: 's', key: 'k', epoch: 0, hostId: 'host', onlyHostControls: false, media },
    { now: () => Date.now(), timers: realTimers },
    {
      send: (message, ids = [...guests.keys()]) => {
        for (const id of ids) carry(message, (sent) => guests.get(id)?.(sent));
      },
      pong: (id, ping, t0, t1) =>
        carry({ t: 'pong', id: ping, t0, t1, t2: Date.now() }, (sent) => guests.get(id)?.(sent)),
      changed() {},
      pick: heard.pick,
      drop: heard.dropped,
      speakerLeft: heard.speakerLeft,
    },
  );
  const join = (name: string, hello: Partial<GuestHello> = {}) => {
    const log: string[] = [];
    const now = () => Date.now() + 60_000;
    const link = { isDown: false, id: `link-${name}` };
    const follower = new Follower(
      { name, have: [], memberId: name, maker: false, ...hello },
      { now, timers: realTimers },
      {
        send: (message) => {
          if (!link.isDown) carry(message, (sent) => room.receive(link.id, sent, Date.now()));
        },
        isAlone: () => link.isDown,
        canHost: () => false,
        changed() {},
        denied: (reason) => log.push(reason),
        sampled() {},
        strayed: (track) => log.push(`to ${track}`),
        media: ({ item: next, by }) => log.push(`media ${next?.id ?? 'nothing'}${by ? ` by ${by}` : ''}`),
        queue: ({ entries }, by) => log.push(`queue of ${entries.length}${by ? ` by ${by}` : ''}`),
        speaker: (fallback) => log.push(`sound of ${follower.speaker}${fallback ? ' again' : ''}`),
      },
    );
    const hear = (message: NearbyMessage) => {
      if (!link.isDown) follower.receive(message, now());
    };
    guests.set(link.id, hear);
    const player = new Player();
    const attach = () => follower.attach(player, { local: false, server: true });
    const cut = () => {
      link.isDown = true;
      guests.delete(link.id);
      room.roster.lost(link.id);
    };
    const comeBack = () => {
      link.isDown = false;
      link.id += '+';
      guests.set(link.id, hear);
      follower.relink();
    };
    return { follower, player, log, attach, cut, comeBack };
  };
  return { room, join, heard };
}
const later = (ms: number) => vi.advanceTimersByTimeAsync(ms);

test('everyone starts together, waits for who loads, and jumps along', async () => {
  const host = new Player();
  const { room, join } = open(film(host));
  const [ana, ben] = [join('ana'), join('ben')];
  await later(1000);
  for (const { attach } of [ana, ben]) attach();
  await later(100);
  ana.follower.request({ action: 'play' });
  await later(5000);
  const apart = () => [ana, ben].map(({ player }) => Math.abs(player.position() - host.position()));
  const together = () => {
    expect(host.isPlaying()).toBe(true);
    for (const seconds of apart()) expect(seconds).toBeLessThan(0.05);
  };
  together();

  ben.player.load(true);
  await later(100);
  expect([host, ana.player].map((it) => it.isPlaying())).toEqual([false, false]);
  expect(ana.follower.waiting).toBe(true);
  ben.player.load(false);
  await later(1000);
  together();

  ben.follower.request({ action: 'seek', position: 600 });
  await later(3000);
  together();
  expect(host.position()).toBeGreaterThan(602);

  // Who comes later doesn't stop the others.
  const lea = join('lea');
  await later(1000);
  expect(host.isPlaying()).toBe(true);
  expect(lea.follower.position()).toBeCloseTo(host.position(), 1);

  room.apply({ action: 'pause' });
  await later(100);
  expect([host, ana.player, ben.player].map((it) => it.isPlaying())).toEqual([false, false, false]);
});

test('nobody is waited for without end', async () => {
  const host = new Player();
  const { room, join } = open(film(host));
  join('never-ready');
  await later(100);
  room.apply({ action: 'play' });
  await later(1000);
  expect(host.isPlaying()).toBe(false);
  await later(20_000);
  expect(host.isPlaying()).toBe(true);

  const next = new Player();
  room.setMedia(film(next, 'kestrel'));
  await later(1000);
  expect(next.isPlaying()).toBe(false);
  await later(20_000);
  expect(next.isPlaying()).toBe(true);
});

test('a host whose player loads no more once it is paused goes on with the others', async () => {
  const host = new Player();
  const { pause } = host;
  host.pause = () => {
    pause();
    if (host.loads) host.load(false);
  };
  const jumps = vi.spyOn(host, 'seek');
  const { room, join } = open(film(host));
  const ana = join('ana');
  ana.attach();
  room.apply({ action: 'play' });
  await later(3000);
  host.load(true);
  await later(3000);
  expect([host, ana.player].map((it) => it.isPlaying())).toEqual([true, true]);
  expect(room.timeline.waiting).toBe(false);
  // After each it would load again.
  expect(jumps).not.toHaveBeenCalled();
});

test('a song that the host has to load anew goes on for all where it broke off', async () => {
  const host = new Player({ key: 'q' });
  let begins = (_: string) => {};
  const queue: QueueBinding = {
    snapshot: () => ({
      entries: [{ key: 'q', item }],
      index: 0,
      shuffle: false,
      repeat: 'off',
      longForm: true,
    }),
    track: () => 'q',
    onTrack(listener) {
      begins = listener;
      return () => {};
    },
    onQueue: () => () => {},
    apply() {},
    dispose() {},
  };
  const { room, join } = open({ ...film(host), kind: 'audio', queue });
  const ana = join('ana');
  ana.attach();
  room.apply({ action: 'play', position: 3600 });
  await later(1000);
  host.load(true);
  setPlayerState({ position: 3600 });
  begins('q');
  setPlayerState(initialPlayerState);
  await later(1000);
  host.load(false);
  await later(3000);
  for (const player of [host, ana.player]) expect(player.position()).toBeGreaterThan(3600);
});

test('nobody is told of an id without end, which no line would have room for', async () => {
  const { room, join } = open();
  join('eve', { memberId: 'e'.repeat(1_000_000) });
  await later(300);
  expect(room.roster.list.map(({ id }) => id)).toEqual(['link-eve']);
});

test('a member whose link breaks is away, keeps its place, and is forgotten after two minutes', async () => {
  const { room, join } = open();
  const [ana, ben] = [join('ana'), join('ben')];
  await later(300);
  const members = () => room.roster.list.map(({ id, away }) => `${id}${away ? ' away' : ''}`);
  ana.cut();
  expect(members()).toEqual(['ana away', 'ben']);
  await later(300);
  expect(ben.follower.members.map(({ away }) => away)).toEqual([true, false]);
  await later(119_000);
  ana.comeBack();
  await later(300);
  expect(members()).toEqual(['ana', 'ben']);
  ana.cut();
  await later(120_300);
  expect(members()).toEqual(['ben']);
  expect(ben.follower.members.map(({ id }) => id)).toEqual(['ben']);
});

test('one link is one member, whatever it calls itself', async () => {
  const { room } = open();
  for (const memberId of ['a', 'b', 'c'])
    room.receive('link', { t: 'hello', name: memberId.repeat(500), have: [], memberId, rooms: true }, 0);
  expect(room.roster.list.map(({ id, name }) => [id, name.length])).toEqual([['c', 100]]);
});

test('only the host controls, and guests’ wishes come back refused', async () => {
  const { room, join, heard } = open();
  const ana = join('ana');
  await later(100);
  const pick = { item: { id: 'x', name: 'X', type: 'Movie' } };
  ana.follower.pick(pick);
  // The host has switched, and the guest doesn't know yet.
  await later(5);
  room.setOnlyHostControls(true);
  expect(ana.follower.request({ action: 'play' })).toBe(true);
  await later(500);
  expect(ana.log).toEqual(['Only the host picks what plays.', 'Only the host controls playback.']);
  expect(ana.follower.request({ action: 'play' })).toBe(false);
  room.setOnlyHostControls(false);
  await later(500);
  ana.follower.pick(pick);
  await later(100);
  expect(heard.pick).toHaveBeenCalledExactlyOnceWith('ana', 'ana', pick);
  expect(room.expel('ana', 'Out.')).toBe('link-ana');
  ana.cut();
  ana.follower.pick(pick);
  expect(ana.log.at(-1)).toMatch('The host is out of reach.');
});

test('another film for all, an empty room, and an app that is too old for it', async () => {
  const { room, join, heard } = open(null);
  const ana = join('ana');
  room.receive('old', { t: 'hello', name: 'Old', have: [] }, 0);
  expect(heard.dropped).toHaveBeenCalledExactlyOnceWith('old');
  await later(100);
  const host = new Player();
  room.setMedia(film(host), 'ana');
  await later(100);
  expect(ana.log).toEqual(['media vanta by ana']);
  ana.attach();
  await later(1000);
  expect([host.isPlaying(), ana.player.isPlaying()]).toEqual([true, true]);
  room.apply({ action: 'seek', position: 600 });
  await later(3000);
  // The player of whoever closes a film has left its place by the time that this is known.
  host.seek(0);
  room.timeline.suspend();
  await later(100);
  expect([ana.player.isPlaying(), Math.round(ana.player.position())]).toEqual([false, 603]);
  room.setMedia(null);
  await later(100);
  expect(ana.log.at(-1)).toBe('media nothing');

  // A jump in the film before is none in the next one.
  ana.follower.request({ action: 'seek', position: 5000 });
  const next = new Player();
  room.setMedia(film(next, 'kestrel'));
  await later(100);
  expect(next.position()).toBe(0);
});

test('a long queue: guests learn the part that plays, and the sound can come from one device', async () => {
  const keys = Array.from({ length: 1000 }, (_, place) => `q${place}`);
  const song = { key: 'q0' };
  let onTrack = (_: string) => {};
  const queue: QueueBinding = {
    snapshot() {
      const first = Math.max(0, keys.indexOf(song.key) - 60);
      const entries = keys.slice(first, first + 300).map((key) => ({ key, item }));
      return { entries, index: 0, shuffle: false, repeat: 'off', longForm: false };
    },
    track: () => song.key,
    onTrack(listener) {
      onTrack = listener;
      return () => {};
    },
    onQueue: () => () => {},
    apply(action) {
      if (action.action !== 'jump') return;
      song.key = action.key;
      onTrack(song.key);
    },
    dispose() {},
  };
  const { room, join, heard } = open({ ...film(new Player(song)), kind: 'audio', queue });
  const [ana, ben] = [join('ana'), join('ben')];
  await later(100);
  // A player that gave up on one song may play the next.
  ben.follower.cannotPlay();
  ana.follower.request({ action: 'jump', key: 'q5' });
  await later(100);
  expect(ana.log).toEqual(['queue of 300']);
  expect(ben.log).toEqual(['queue of 300', 'to q5']);
  ana.follower.request({ action: 'jump', key: 'q500' });
  await later(100);
  expect(ana.log).toEqual(['queue of 300', 'queue of 300']);
  expect([ana.follower.track, ana.follower.queue?.entries[0]?.key]).toEqual(['q500', 'q440']);

  expect([room.setSpeaker('ben'), room.setSpeaker('nobody')]).toEqual([true, false]);
  await later(100);
  expect(ana.log.at(-1)).toBe('sound of ben');
  ben.cut();
  await later(100);
  expect(ana.log.at(-1)).toBe('sound of host again');
  expect(heard.speakerLeft).toHaveBeenCalledOnce();
  ben.comeBack();
  await later(100);
  expect(ana.log.at(-1)).toBe('sound of ben');
});
