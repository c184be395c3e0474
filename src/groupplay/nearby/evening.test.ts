import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PlayRequest } from '@/playback/players';
import type { RejoinRecord } from '@/together/records';
import { chance } from '../../../sandbox/seed/random';
import { savedRecord } from '../../../tests/unit/downloads';
import { Street } from '../../../tests/unit/street';

vi.mock('expo-router', () => ({ router: { navigate() {}, canGoBack: () => true, back() {}, replace() {} } }));

const film: BaseItemDto = { Id: 'vanta', Name: 'Vanta', Type: 'Movie', RunTimeTicks: 1e12 };

/** An app of its own, with a player that loads for a moment and then plays as time passes. */
async function phone(street: Street, hasFilm: boolean) {
  vi.resetModules();
  const device = street.phone();
  vi.doMock('@/platform/nearby', () => ({
    nearby: device,
    ownAddresses: () => [{ name: 'wlan0', address: device.address }],
  }));
  const store = await import('@/playback/store');
  const { NO_PLAN } = await import('@/playback/streamPlan');
  const now = { kind: 'video', queue: [], plan: NO_PLAN, segments: [], chapters: [] } as const;
  let at = 0;
  let since: number | null = null;
  let rate = 1;
  let willPlay = false;
  const position = () => at + (since === null ? 0 : ((Date.now() - since) / 1000) * rate);
  const put = (seconds: number, playing: boolean) => {
    at = seconds;
    since = playing ? Date.now() : null;
    store.setPlayerState({ playing });
  };
  const load = (item: BaseItemDto, seconds: number, playing: boolean) => {
    put(seconds, false);
    willPlay = playing;
    store.setPlayerState({ owner: 'video', now: { ...now, item } as never, status: 'loading' });
    setTimeout(() => {
      store.setPlayerState({ status: 'ready' });
      if (willPlay) put(position(), true);
    }, 300);
  };
  const direct = {
    play: () => put(position(), true),
    pause() {
      willPlay = false;
      put(position(), false);
    },
    seek: (seconds: number) => put(seconds, since !== null),
    rate(next: number) {
      put(position(), since !== null);
      rate = next;
    },
    position,
  };
  const line = { isGone: false };
  const session = {
    direct,
    playShared: async (file: { item: BaseItemDto; startSeconds: number }) =>
      load(file.item, file.startSeconds, false),
    async retry() {
      store.setPlayerState({ status: 'loading' });
      if (line.isGone) setTimeout(() => store.setPlayerState({ status: 'error' }), 300);
      else load(film, position(), true);
    },
  };
  const stopAndClose = async () => {
    put(0, false);
    store.setPlayerState(store.initialPlayerState);
  };
  vi.doMock('@/video/onDemand', () => ({ bringVideoSession: async () => session }));
  vi.doMock('@/playback/player', () => ({
    hand: (_: string, start: () => Promise<void>) => void start(),
    playHere: ({ item, startPositionTicks = 0, autoplay = true }: PlayRequest) =>
      load(item, startPositionTicks / 1e7, autoplay),
    activePlayback: { stopAndClose },
  }));
  const { useDownloadsStore } = await import('@/downloads/store');
  if (hasFilm) useDownloadsStore.setState({ records: { vanta: savedRecord(film) } });
  const { nearbyController } = await import('./controller');
  const { setTogether, togetherState } = await import('@/together/store');
  const { controlGate } = await import('@/playback/groupGates');
  const { playHere } = await import('@/playback/player');
  const { useToastStore } = await import('@/ui/toast');
  const { secureStore } = await import('@/accounts/stores');
  return {
    device,
    app: nearbyController(),
    state: togetherState,
    press: controlGate.intercept,
    play: () => playHere({ item: film, autoplay: false }),
    toast: () => useToastStore.getState().current?.text,
    key: () => secureStore.get('together.session.key') ?? '',
    remember: (rejoin: RejoinRecord) => setTogether({ rejoin }),
    look: () => (since === null ? null : position()),
    /** The film's stream breaks, and comes again when that is said. */
    breakOff() {
      line.isGone = true;
      put(position(), false);
      store.setPlayerState({ status: 'error' });
    },
    mend() {
      line.isGone = false;
    },
  };
}
type Phone = Awaited<ReturnType<typeof phone>>;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());
const later = (ms: number) => vi.advanceTimersByTimeAsync(ms);

async function join(host: Phone, guest: Phone) {
  await guest.app.browse();
  await later(2000);
  await guest.app.join(guest.state().hosts[0]?.peerId ?? '');
  await later(500);
  await host.app.respond(host.state().requests[0]?.inviteId ?? '', true);
  await later(3000);
}

/** Of each phone what it is, and how far its film is from the first one's. */
function standing(phones: readonly Phone[]) {
  const first = phones[0]?.look() ?? 0;
  return phones.map(({ state, look }) => {
    const place = look();
    const isNear = place !== null && Math.abs(place - first) < 0.15;
    return `${state().phase.name}${isNear ? '' : ` at ${place} and not ${first}`}`;
  });
}

const SEEDS = (process.env.NEARBY_SEEDS ?? '1,2,3').split(',');

test.each(SEEDS)(
  'a long evening of broken links and people who walk away, seed %s',
  async (seed) => {
    const street = new Street(chance(seed));
    const { luck } = street;
    const all = [await phone(street, true), await phone(street, true), await phone(street, false)];
    const [host, ...guests] = all as [Phone, ...Phone[]];
    await host.app.openRoom({ adopt: false });
    host.play();
    await later(5000);
    for (const guest of guests) await join(host, guest);
    const log: string[] = [];
    for (let step = 0; step < 60; step++) {
      const who = luck.pick(all);
      const name = all.indexOf(who);
      const act = luck.pick(['cut', 'cut all', 'walk', 'walk', 'jump', 'pause']);
      log.push(`${name} ${act}`);
      if (act === 'cut') street.cut(who.device);
      else if (act === 'cut all') for (const { device } of all) street.cut(device);
      else if (act === 'jump') who.press({ action: 'seek', position: luck.whole(10, 5000) });
      else if (act === 'pause') {
        who.press({ action: 'pause' });
        await later(luck.whole(100, 3000));
        who.press({ action: 'play' });
      } else {
        who.device.walk('street');
        await later(luck.whole(500, 40_000));
        who.device.walk('home');
      }
      await later(45_000);
      const now = standing(all);
      expect(now.toSorted(), log.slice(-4).join(', ')).toEqual(['hosting', 'joined', 'joined']);
    }
  },
  60_000,
);

test('a host who stays away: who has nothing of the film is told so after two minutes', async () => {
  const street = new Street(chance('gone'));
  const [host, guest] = [await phone(street, true), await phone(street, false)];
  await host.app.openRoom({ adopt: false });
  host.play();
  await later(5000);
  await join(host, guest);
  expect(standing([host, guest])).toEqual(['hosting', 'joined']);
  host.device.walk('away');
  await later(60_000);
  expect(guest.state().phase).toMatchObject({ name: 'reconnecting', waitingForHost: true });
  expect(guest.look()).not.toBeNull();
  await later(75_000);
  expect([guest.state().mode, guest.toast(), guest.look()]).toEqual([
    'none',
    expect.stringMatching(/^The connection to .* was lost\.$/),
    null,
  ]);

  // The host never noticed more than an empty room.
  expect(host.state().phase.name).toBe('hosting');
  host.device.walk('home');
  await join(host, guest);
  expect(standing([host, guest])).toEqual(['hosting', 'joined']);
  void host.app.stopAll();
  await later(1000);
  expect([guest.state().mode, guest.toast()]).toEqual(['none', expect.stringMatching(/ended the session/)]);
  expect(host.look()).not.toBeNull();
});

test('a guest whose film breaks off holds up nobody, and is with the others again once it plays', async () => {
  const street = new Street(chance('broken'));
  const [host, guest] = [await phone(street, true), await phone(street, false)];
  await host.app.openRoom({ adopt: false });
  host.play();
  await later(5000);
  await join(host, guest);
  guest.breakOff();
  await later(4000);
  expect([host.look(), guest.look()]).toEqual([expect.any(Number), null]);
  expect(host.state().members).toMatchObject([{ noMedia: true }]);
  guest.mend();
  await later(10_000);
  expect(standing([host, guest])).toEqual(['hosting', 'joined']);
  expect(host.state().members[0]?.noMedia).toBeUndefined();
});

test('when the film of the host breaks off everyone waits, and goes on with him', async () => {
  const street = new Street(chance('host'));
  const [host, guest] = [await phone(street, true), await phone(street, true)];
  await host.app.openRoom({ adopt: false });
  host.play();
  await later(5000);
  await join(host, guest);
  host.breakOff();
  await later(4000);
  expect([host.look(), guest.look(), guest.state().waiting]).toEqual([null, null, true]);
  host.mend();
  await later(10_000);
  expect(standing([host, guest])).toEqual(['hosting', 'joined']);
});

test('who was in the room before the app was ended comes back without being asked about', async () => {
  const street = new Street(chance('back'));
  const [host, guest] = [await phone(street, true), await phone(street, true)];
  await host.app.openRoom({ adopt: false });
  host.play();
  await later(5000);
  await join(host, guest);
  const { phase } = host.state();
  const last: RejoinRecord = {
    sessionId: 'sessionId' in phase ? phase.sessionId : '',
    key: guest.key(),
    role: 'guest',
    hostName: 'Ana',
    title: 'Vanta',
    kind: 'video',
    memberId: 'again',
    itemId: 'vanta',
    epoch: 0,
    at: Date.now(),
  };
  const again = await phone(street, true);
  again.remember(last);
  await again.app.rejoin();
  await later(8000);
  expect(standing([host, guest, again])).toEqual(['hosting', 'joined', 'joined']);
  expect(host.state().requests).toEqual([]);
});

test('a host whose app was ended goes on with the film, for those who still watch', async () => {
  const street = new Street(chance('resume'));
  const [host, guest] = [await phone(street, true), await phone(street, false)];
  await host.app.openRoom({ adopt: false });
  host.play();
  await later(5000);
  await join(host, guest);
  const { phase } = host.state();
  const key = host.key();
  host.device.walk('nowhere');
  host.device.stopAll();
  const again = await phone(street, true);
  again.remember({
    sessionId: 'sessionId' in phase ? phase.sessionId : '',
    key,
    role: 'host',
    hostName: 'Ana',
    title: 'Vanta',
    kind: 'video',
    memberId: 'host',
    itemId: 'vanta',
    epoch: 0,
    at: Date.now(),
  });
  void again.app.rejoin();
  await later(20_000);
  expect(standing([again, guest])).toEqual(['hosting', 'joined']);
});

test('the code of another room leads there, out of the one that this device is in', async () => {
  const street = new Street(chance('code'));
  const [ana, ben, lea] = [await phone(street, true), await phone(street, true), await phone(street, true)];
  for (const host of [ana, ben]) {
    await host.app.openRoom({ adopt: false });
    host.play();
  }
  await later(5000);
  ben.device.walk('garden');
  await join(ana, lea);
  ben.device.walk('home');
  const follow = async (guest: Phone, host: Phone) => {
    void guest.app.joinWithCode(host.state().joinCode?.short ?? '');
    await later(2000);
    await host.app.respond(host.state().requests[0]?.inviteId ?? '', true);
    await later(3000);
  };
  expect(await lea.app.joinWithCode('0000')).toBe(false);
  expect(standing([ana, lea])).toEqual(['hosting', 'joined']);
  await follow(lea, ben);
  expect([standing([ben, lea]), ana.state().members]).toEqual([['hosting', 'joined'], []]);
  // A host leaves his own room, and its film plays on for him until he is let in.
  await follow(ana, ben);
  expect(standing([ben, lea, ana])).toEqual(['hosting', 'joined', 'joined']);
  expect(ben.state().members).toHaveLength(2);
});
