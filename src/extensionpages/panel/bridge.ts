import { isObject, parsed } from '@/basics/guards';
import { urlOnOrigin } from '@/extensions/origin';

// What the web pages of an extension can ask of the app. A page is a stranger's program: whatever isn't a well-formed request
// gets no answer at all.

const BRIDGE_METHODS = [
  'getContext',
  'play',
  'openItem',
  'refreshLibrary',
  'toast',
  'close',
  'playMedia',
  'openEntry',
  'openPage',
  'refreshPage',
  'openExternal',
] as const;
type BridgeMethod = (typeof BRIDGE_METHODS)[number];
type Params = Record<string, unknown>;
type BridgeRequest = { id: number | string; method: BridgeMethod; params: Params };
type BridgeReply = { quorvane: 1; id: number | string } & ({ result: unknown } | { error: string });

/** In UTF-16 code units, as are all lengths here. */
const LONGEST_MESSAGE = 10_000;
const MAX_TEXT = 200;
const MAX_ID = 64;
const MAX_ADDRESS = 1000;
const MAX_EXTERNAL_URL = 2000;

function messageIn(data: unknown): unknown {
  if (typeof data !== 'string') return data;
  return data.length > LONGEST_MESSAGE ? null : parsed(data);
}

export function readBridgeMessage(data: unknown): BridgeRequest | null {
  const message = messageIn(data);
  if (!isObject(message) || message.quorvane !== 1) return null;
  const { id, params } = message;
  const method = BRIDGE_METHODS.find((known) => known === message.method);
  if (!method || (typeof id !== 'number' && typeof id !== 'string')) return null;
  return { id, method, params: isObject(params) ? params : {} };
}

type MediaParams = { mediaId: string; playback: string; title?: string; image?: string };

/** What the panel's screen does for its page. */
export type BridgeHandlers = {
  /** Where the extension's own addresses begin. */
  baseUrl: string;
  /** The extension may reach others than itself. */
  hasNetwork: boolean;
  context(): Promise<object | null>;
  play(itemId: string): Promise<void>;
  openItem(itemId: string): Promise<void>;
  refreshLibrary(): void;
  toast(text: string): void;
  close(): void;
  /** Why media can't play, or null. */
  playRefusal(): string | null;
  playMedia(media: MediaParams): void;
  openEntry(entry: { detail: string; title?: string }): void;
  hasPage(page: string, tab?: string): boolean;
  openPage(page: string, tab?: string): void;
  refreshPage(): void;
  /** False when nothing opens it. */
  openExternal(url: string): Promise<boolean>;
};

/** Its message goes to the page. */
class Fault extends Error {}

function need<T>(value: T | undefined, otherwise: string): T {
  if (value === undefined) throw new Fault(otherwise);
  return value;
}

const textOf = (value: unknown, max: number): string | undefined =>
  typeof value === 'string' && value.trim() ? value.slice(0, max) : undefined;

function itemIdOf({ itemId }: Params): string {
  if (typeof itemId === 'string' && /^[A-Za-z0-9-]{1,64}$/.test(itemId)) return itemId;
  throw new Fault('itemId is not valid');
}

function readExternalUrl({ url: given }: Params): string {
  if (typeof given !== 'string' || !given.trim() || given.length > MAX_EXTERNAL_URL)
    throw new Fault('url is required');
  let url: URL;
  try {
    url = new URL(given.trim());
  } catch {
    throw new Fault('url is not valid');
  }
  if (url.protocol !== 'https:') throw new Fault('url must use https');
  if (url.username || url.password) throw new Fault('url must not hold a user name or a password');
  if (!url.hostname) throw new Fault('url is not valid');
  return url.href;
}

async function run({ method, params }: BridgeRequest, app: BridgeHandlers): Promise<unknown> {
  const title = textOf(params.title, MAX_TEXT);
  const onOrigin = (value: unknown) => urlOnOrigin(app.baseUrl, textOf(value, MAX_ADDRESS));
  switch (method) {
    case 'getContext':
      return app.context();
    case 'play':
      await app.play(itemIdOf(params));
      return true;
    case 'openItem':
      await app.openItem(itemIdOf(params));
      return true;
    case 'toast':
      app.toast(need(textOf(params.text, MAX_TEXT), 'text is required'));
      return true;
    case 'playMedia': {
      const mediaId = need(textOf(params.mediaId, MAX_TEXT), 'mediaId is required');
      const playback = need(onOrigin(params.playback), "playback must be on the extension's origin");
      const refusal = app.playRefusal();
      if (refusal) throw new Fault(refusal);
      app.playMedia({ mediaId, playback, title, image: onOrigin(params.image) });
      return true;
    }
    case 'openEntry':
      app.openEntry({
        detail: need(onOrigin(params.detail), "detail must be on the extension's origin"),
        title,
      });
      return true;
    case 'openPage': {
      const page = textOf(params.page, MAX_ID);
      if (!page || !app.hasPage(page)) throw new Fault('page is not a page of this extension');
      const tab = textOf(params.tab, MAX_ID);
      if (tab && !app.hasPage(page, tab)) throw new Fault('tab is not a tab of this page');
      app.openPage(page, tab);
      return true;
    }
    case 'openExternal': {
      const url = readExternalUrl(params);
      if (!app.hasNetwork) throw new Fault('The extension has no network permission');
      return { opened: await app.openExternal(url) };
    }
    default:
      app[method]();
      return true;
  }
}

/** Never fails: what goes wrong is told to the page. */
export async function handleBridgeRequest(request: BridgeRequest, app: BridgeHandlers): Promise<BridgeReply> {
  const reply = { quorvane: 1, id: request.id } as const;
  try {
    return { ...reply, result: await run(request, app) };
  } catch (failure) {
    return { ...reply, error: (failure instanceof Error && failure.message) || 'Failed' };
  }
}
