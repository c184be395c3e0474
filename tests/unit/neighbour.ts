import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { vi } from 'vitest';
import type { PlayRequest } from '@/playback/players';
import type { RejoinRecord } from '@/together/records';
import { savedRecord } from './downloads';
import type { Street } from './street';

const film = (Id: string): BaseItemDto => ({ Id, Name: Id, Type: 'Movie', RunTimeTicks: 1e12 });
export const FILMS = [film('vanta'), film('orbis')] as const;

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
  const put = (seconds: number, playing: boolean) => {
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
    /** Until it is mended, every new try breaks, too. */
    breakOff() {
      isGone = true;
      put(position(), false);
      store.setPlayerState({ status: 'error' });
    },
    mend() {
      isGone = false;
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
  const { nearbyController } = await import('@/groupplay/nearby/controller');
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
