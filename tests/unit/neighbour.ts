import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { vi } from 'vitest';
import type { PlayRequest } from '@/playback/players';
import type { RejoinRecord } from '@/together/records';
import { savedRecord } from './downloads';
import type { Street } from './street';

const film = (Id: string): BaseItemDto => ({ Id, Name: Id, Type: 'Movie', RunTimeTicks: 1e12 });
export const FILMS = [film('vanta'), film('orbis')] as const;

/** Less is nothing that anybody would call one. */
const JUMP_S = 1;

type Store = typeof import('@/playback/store');

/** A player that loads for a moment, and then plays as time passes. */
function player(store: Store, plan: object) {
  const facts = { kind: 'video', queue: [], plan, segments: [], chapters: [] };
  let at = 0;
  let since: number | null = null;
  let rate = 1;
  let willPlay = false;
  let load = 0;
  let isGone = false;
  const position = () => at + (since === null ? 0 : ((Date.now() - since) / 1000) * rate);
  let jumps = 0;
  const put = (seconds: number, playing: boolean) => {
    if (Math.abs(seconds - position()) > JUMP_S) jumps++;
    at = seconds;
    since = playing ? Date.now() : null;
    store.setPlayerState({ playing });
  };

  const bring = (item: BaseItemDto, autoplay: boolean) => {
    const own = ++load;
    willPlay = autoplay;
    const step = (ms: number, act: () => void) => setTimeout(() => own === load && act(), ms);
    step(50, () => store.setPlayerState({ owner: 'video', now: { ...facts, item } as never }));
    step(300, () => {
      store.setPlayerState({ status: isGone ? 'error' : 'ready' });
      if (willPlay && !isGone) put(position(), true);
    });
  };
  const start = (item: BaseItemDto, seconds: number, autoplay: boolean) => {
    put(seconds, false);
    rate = 1;
    store.setPlayerState({ owner: 'video', now: null, status: 'loading', rate });
    bring(item, autoplay);
  };

  return {
    session: {
      direct: {
        play: () => put(position(), true),
        pause() {
          willPlay = false;
          put(position(), false);
        },
        seek: (seconds: number) => put(seconds, since !== null),
        rate(next: number, shown = next) {
          put(position(), since !== null);
          rate = next;
          store.setPlayerState({ rate: shown });
        },
        position,
      },
      playShared: async (file: { item: BaseItemDto; startSeconds: number }) =>
        start(file.item, file.startSeconds, false),
      async retry() {
        const { now } = store.playerState();
        store.setPlayerState({ status: 'loading' });
        if (now) bring(now.item, true);
      },
    },
    playHere: ({ item, startPositionTicks = 0, autoplay = true }: PlayRequest) =>
      start(item, startPositionTicks / 1e7, autoplay),
    async close() {
      load++;
      put(0, false);
      store.setPlayerState(store.initialPlayerState);
    },
    /** Watches television, which only this phone gets. */
    tune() {
      load++;
      const now = { ...facts, item: { Id: 'channel' }, live: {} } as never;
      store.setPlayerState({ owner: 'video', now, status: 'ready', playing: true });
    },
    /** Until it is mended, every new try breaks, too. */
    breakOff() {
      isGone = true;
      put(position(), false);
      store.setPlayerState({ status: 'error' });
    },
    mend() {
      isGone = false;
    },
    /** How often the film went on elsewhere since the last look. */
    jumped() {
      const count = jumps;
      jumps = 0;
      return count;
    },
    /** In seconds; null while it stands. */
    place: () => (since === null ? null : position()),
  };
}

/** A phone on the street, with an app of its own. */
export async function neighbour(street: Street, hasFilms: boolean) {
  vi.resetModules();
  const device = street.phone();
  vi.doMock('@/platform/nearby', () => ({
    nearby: device,
    ownAddresses: () => [{ name: 'wlan0', address: device.address }],
  }));
  const store = await import('@/playback/store');
  const { NO_PLAN } = await import('@/playback/streamPlan');
  const { session, playHere, ...screen } = player(store, NO_PLAN);
  vi.doMock('@/video/onDemand', () => ({ bringVideoSession: async () => session }));
  vi.doMock('@/playback/player', () => ({
    hand: (_: string, start: () => Promise<void>) => void start(),
    playHere,
    activePlayback: { stopAndClose: screen.close },
  }));
  const { useDownloadsStore } = await import('@/downloads/store');
  const records = Object.fromEntries(FILMS.map((item) => [item.Id, savedRecord(item)]));
  if (hasFilms) useDownloadsStore.setState({ records });
  const { nearbyController } = await import('@/togetherplay/nearby/controller');
  const { setTogether, togetherState } = await import('@/together/store');
  const { controlGate, playRouter } = await import('@/playback/groupGates');
  const { useToastStore } = await import('@/ui/toast');
  const { secureStore } = await import('@/accounts/stores');
  return {
    ...screen,
    device,
    app: nearbyController(),
    state: togetherState,
    press: controlGate.intercept,
    /** As from the film's page. */
    play(item: BaseItemDto = FILMS[0]) {
      const request = playRouter.route({ item }, 'user');
      if (request) playHere(request);
    },
    shows: () => store.playerState().now?.item.Id,
    toast: () => useToastStore.getState().current?.text,
    key: () => secureStore.get('together.session.key') ?? '',
    remember: (rejoin: RejoinRecord) => setTogether({ rejoin }),
  };
}
export type Neighbour = Awaited<ReturnType<typeof neighbour>>;

/** Made-up time passes. */
export const later = (ms: number) => vi.advanceTimersByTimeAsync(ms);

/** `guest` finds the room of `host`, and is let in. */
export async function join(host: Neighbour, guest: Neighbour) {
  await guest.app.browse();
  await later(2000);
  await guest.app.join(guest.state().hosts[0]?.peerId ?? '');
  await later(500);
  await host.app.respond(host.state().requests[0]?.inviteId ?? '', true);
  await later(3000);
}

/** Of each phone what it is, and how far its film is from the first one's. */
export function standing(people: readonly Neighbour[]) {
  const first = people[0]?.place() ?? 0;
  return people.map(({ state, place: look }) => {
    const place = look();
    const isNear = place !== null && Math.abs(place - first) < 0.15;
    return `${state().phase.name}${isNear ? '' : ` at ${place} and not ${first}`}`;
  });
}
