import { type ApiClient, reportLost } from '@/accounts/client';
import { socketUrl } from '@/accounts/gatekeeper';
import { parsed } from '@/basics/guards';

const FIRST_RETRY_MS = 1000;
const LAST_RETRY_MS = 60_000;
const KEEP_ALIVE = 'KeepAlive';

export type SocketMessage = { MessageType: string; Data?: unknown };
type Listener = { types: readonly string[]; tell: (message: SocketMessage) => void };

function readMessage(text: string): SocketMessage | null {
  const message = parsed(text) as SocketMessage | null | undefined;
  return typeof message?.MessageType === 'string' ? message : null;
}

/**
 * The server's messages to one account. One connection serves all subscriptions: of several, the server would
 * use only the one it heard from last. It is open while anybody subscribes.
 */
class ServerSocket {
  #listeners = new Set<Listener>();
  #openListeners = new Set<() => void>();
  #socket: WebSocket | null = null;
  #retry: ReturnType<typeof setTimeout> | undefined;
  #alive: ReturnType<typeof setInterval> | undefined;
  #failures = 0;
  #heard = false;
  /** What waits for the answer to each sign of life, in turn. */
  #answered: (() => void)[] = [];

  constructor(readonly api: ApiClient) {}

  get isOpen(): boolean {
    return this.#socket?.readyState === WebSocket.OPEN;
  }

  subscribe(types: readonly string[], tell: Listener['tell']): () => void {
    const listener = { types, tell };
    this.#listeners.add(listener);
    if (!this.#socket) this.#connect();
    return () => {
      this.#listeners.delete(listener);
      if (!this.#listeners.size) this.#disconnect();
    };
  }

  onOpen(listener: () => void): () => void {
    this.#openListeners.add(listener);
    return () => {
      this.#openListeners.delete(listener);
    };
  }

  #connect(): void {
    clearTimeout(this.#retry);
    const address = socketUrl(this.api.baseUrl, this.api.key);
    if (!address) {
      this.#connectLater();
      return;
    }
    const socket = new WebSocket(address);
    this.#socket = socket;
    socket.onopen = () => {
      this.#failures = 0;
      for (const listener of this.#openListeners) listener();
    };
    socket.onmessage = ({ data }) => this.#receive(String(data));
    socket.onclose = ({ reason }) => {
      if (this.#socket !== socket) return;
      this.#disconnect();
      // Often the first to hear of it: what shows may be fresh for minutes.
      reportLost();
      // Android tells why: a token that the server refuses is not worth another try.
      const refused = /\b403\b/.test(reason ?? '');
      if (!refused && this.#listeners.size) this.#connectLater();
    };
  }

  #connectLater(): void {
    const delay = Math.min(FIRST_RETRY_MS * 2 ** this.#failures++, LAST_RETRY_MS);
    this.#retry = setTimeout(() => this.#connect(), delay);
  }

  /** The server answers elsewhere: no need to wait any longer. */
  hurry(): void {
    if (!this.#socket && this.#listeners.size) this.#connect();
  }

  #disconnect(): void {
    clearTimeout(this.#retry);
    clearInterval(this.#alive);
    this.#answered = [];
    const socket = this.#socket;
    this.#socket = null;
    socket?.close();
  }

  #receive(text: string): void {
    this.#heard = true;
    const message = readMessage(text);
    if (!message) return;
    if (message.MessageType === 'ForceKeepAlive') this.#keepAlive(Number(message.Data) || 60);
    else if (message.MessageType === KEEP_ALIVE) this.#answered.shift()?.();
    for (const { types, tell } of this.#listeners) if (types.includes(message.MessageType)) tell(message);
  }

  /** Each sign of life is answered, so silence means that the connection is gone. */
  #keepAlive(seconds: number): void {
    clearInterval(this.#alive);
    this.greet();
    this.#alive = setInterval(() => {
      if (this.#heard) this.greet();
      else this.#reconnect();
      this.#heard = false;
    }, seconds * 500);
  }

  greet(answered = () => {}): void {
    if (!this.isOpen) return;
    this.#answered.push(answered);
    this.#socket?.send(JSON.stringify({ MessageType: KEEP_ALIVE }));
  }

  #reconnect(): void {
    this.#disconnect();
    this.#connect();
  }
}

const sockets = new WeakMap<ApiClient, ServerSocket>();

export function subscribeSocket(
  api: ApiClient,
  types: readonly string[],
  tell: Listener['tell'],
): () => void {
  const socket = sockets.get(api) ?? new ServerSocket(api);
  sockets.set(api, socket);
  return socket.subscribe(types, tell);
}

/** Also called when the connection comes back. Only a client that somebody subscribed on has one. */
export const onSocketOpen = (api: ApiClient, listener: () => void): (() => void) =>
  sockets.get(api)?.onOpen(listener) ?? (() => {});

/** For whoever has just heard from the server, and waits for its messages. */
export const hurrySocket = (api: ApiClient): void => sockets.get(api)?.hurry();

/** `act` runs once all has come in that the server has said until now; never, when the connection breaks before. */
export const afterAllSaid = (api: ApiClient, act: () => void): void => sockets.get(api)?.greet(act);

/** Whether messages come in now: what the server says before that is lost. */
export const isSocketOpen = (api: ApiClient): boolean => sockets.get(api)?.isOpen ?? false;
