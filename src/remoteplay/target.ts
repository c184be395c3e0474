import { type ApiClient, getApi } from '@/accounts/client';
import { describeError } from '@/accounts/errors';
import type { Key } from '@/accounts/keys';
import { useSessionStore } from '@/accounts/session';
import { type Capabilities, postCapabilities, subscribeRemoteCommands } from '@/api/remote';
import { hurrySocket, onSocketOpen, type SocketMessage } from '@/api/socket';
import { diag, shortId } from '@/basics/diag';
import { createSerialRunner } from '@/net/gates';
import { useOnlineStore } from '@/net/reachability';
import { currentAppState, onAppState } from '@/platform/appState';
import { activePlayback } from '@/playback/player';
import { playerState } from '@/playback/store';
import { useVolume } from '@/playback/volume';
import { allowedBy, capabilitiesFor, type TargetSupport, targetSupport } from '@/remote/capabilities';
import { actionName, parseMessage, type RemoteCommand } from '@/remote/messages';
import { features, isTV } from '@/theme/flags';
import { obey } from './obey';
import { dropOrders, playOrdered } from './orders';

/** Who only waits is out of sight for others after a quarter of an hour. */
const ANNOUNCE_EVERY_MS = 10 * 60_000;
const VOLUME_TOLD_AFTER_MS = 500;

type Attachment = { key: Key; api: ApiClient; userId: string; end(): void };

const warn = (what: string, failure: unknown) =>
  console.warn(`[remote] ${what}`, describeError(failure).title);

/** This device as others of the account see it: they start titles here, and hold its controls. */
class RemoteTarget {
  #attachment: Attachment | null = null;
  /** Of all that asks for it meanwhile, one more run follows. */
  readonly #announcing = createSerialRunner(() => this.#announce());

  constructor(readonly support: TargetSupport) {}

  start(): void {
    const announce = () => void this.#announcing.request();
    this.#attach();
    useSessionStore.subscribe(() => this.#attach());
    useOnlineStore.subscribe(({ reachable }, before) => {
      if (!reachable || before.reachable) return;
      // It waits longer from try to try, and nobody finds this device meanwhile.
      if (this.#attachment) hurrySocket(this.#attachment.api);
      announce();
    });
    onAppState(announce);
    setInterval(announce, ANNOUNCE_EVERY_MS);
    if (this.support.volume) tellVolume();
  }

  /** To the signed-in account, of which only the key tells. */
  #attach(): void {
    const { session } = useSessionStore.getState();
    if (session?.key === this.#attachment?.key) return;
    dropOrders();
    this.#announcing.reset();
    this.#attachment?.end();
    this.#attachment = null;
    if (!session) return;
    const { serverUrl, key, userId } = session;
    const api = getApi(serverUrl, key);
    const unsubscribe = subscribeRemoteCommands(api, (message) => this.#hear(message, userId));
    const stopFollowing = onSocketOpen(api, () => void this.#announcing.request());
    const end = () => {
      stopFollowing();
      unsubscribe();
    };
    this.#attachment = { key, api, userId, end };
    void this.#announcing.request();
  }

  async #announce(): Promise<void> {
    if (!this.#attachment) return;
    const capabilities = { ...capabilitiesFor(this.support), ...atHand() };
    try {
      await postCapabilities(this.#attachment.api, capabilities);
      diag('remote', 'announce', { commands: capabilities.SupportedCommands.length });
    } catch (failure) {
      warn('capabilities were not sent', failure);
    }
  }

  #hear(message: SocketMessage, userId: string): void {
    if (this.#attachment?.userId !== userId) return;
    const command = parseMessage(message, userId);
    if (!command) {
      diag('remote', 'ignored', { type: message.MessageType });
      return;
    }
    const name = actionName(command);
    if (!allowedBy(this.support, command)) {
      diag('remote', 'unsupported', { name });
      return;
    }
    diag('remote', 'command', { name, ...whatToPlay(command) });
    if (command.kind === 'stop') dropOrders();
    if (command.kind === 'play') void playOrdered(command, this.#attachment);
    else obey(command).catch((failure) => warn('command failed', failure));
  }
}

/** Behind other apps a film would be heard and not seen. Music may go on there, and change. */
const atHand = (): Partial<Capabilities> =>
  currentAppState() === 'active'
    ? {}
    : { PlayableMediaTypes: ['Audio'], SupportsMediaControl: playerState().owner === 'audio' };

const whatToPlay = (command: RemoteCommand) =>
  command.kind === 'play' && {
    items: command.itemIds.length,
    item: shortId(command.itemIds[command.startIndex]),
  };

/** The app's own volume is turned in many small steps. */
function tellVolume(): void {
  let telling: ReturnType<typeof setTimeout> | undefined;
  useVolume.subscribe(() => {
    clearTimeout(telling);
    telling = setTimeout(() => activePlayback.reportNow('VolumeChange'), VOLUME_TOLD_AFTER_MS);
  });
}

let started = false;

/** Lets the account's other devices control this one, from the first call on. */
export function startRemoteTarget(): void {
  const support = targetSupport({ isTV, inAppVolume: features.inAppVolume });
  if (started || !support) return;
  started = true;
  new RemoteTarget(support).start();
}
