import { isObject, present } from '@/basics/guards';
import {
  type DetailAction,
  detailActionSchema,
  detailFields,
  entryExtras,
  entrySchema,
  feedExtras,
  feedSchema,
  type MEDIA_KINDS,
  mediaRefSchema,
} from './format/entries';
import { readIfThere, readOr } from './format/fields';
import { MAX_SECTIONS_PER_PAGE, type PageSection, type Shape, sectionSchema } from './format/pages';
import { urlOnOrigin } from './origin';
import { ExtensionError } from './requests';

// What feeds and detail pages consist of. Addresses that leave the extension's origin count as absent.

const MAX_FEED_MESSAGE = 200;
const MAX_DETAIL_ACTIONS = 6;
const MAX_DETAIL_LINES = 6;
/** An answer has room for millions of elements that don't read, and each takes its time. */
const MAX_LOOKED_AT = 100;

export type MediaRef = {
  id: string;
  kind: (typeof MEDIA_KINDS)[number];
  /** In seconds. */
  duration?: number;
  /** Where the extension describes the stream, and the file. */
  playback?: string;
  download?: string;
};

export type ExtensionEntry = {
  /** Tells entries of one list apart. */
  key: string;
  id?: string;
  /** A title of the Jellyfin server. */
  itemId?: string;
  title?: string;
  subtitle?: string;
  imageUrl?: string;
  progress?: number;
  link?: string;
  panel?: string;
  badge?: string;
  /** The address of its detail page. */
  detail?: string;
  shareUrl?: string;
  media?: MediaRef;
};

export type FeedPage = {
  entries: ExtensionEntry[];
  /** The cursor of the next page. */
  next: string | null;
  /** What to say when there is nothing to show, and the panel to open from there. */
  message?: string;
  action?: { title: string; panel: string };
};

export type DetailPage = {
  title: string;
  eyebrow?: string;
  imageUrl?: string;
  backdropUrl?: string;
  shape?: Shape;
  description?: string;
  shareUrl?: string;
  progress?: number;
  lines: string[];
  media?: MediaRef;
  actions: DetailAction[];
  sections: PageSection[];
};

function readMediaRef(value: unknown, baseUrl: string): MediaRef | null {
  const media = readIfThere(mediaRefSchema, value);
  if (!media) return null;
  const playback = urlOnOrigin(baseUrl, media.playback);
  const download = urlOnOrigin(baseUrl, media.download);
  return playback || download ? present({ ...media, playback, download }) : null;
}

/** An address to hand on: it must open anywhere, and hold nobody's password. */
function readShareUrl(value: unknown): string | undefined {
  const text = readIfThere(entryExtras.shareUrl, value);
  if (!text) return undefined;
  try {
    const url = new URL(text);
    return /^https?:$/.test(url.protocol) && !url.username && !url.password ? text : undefined;
  } catch {
    return undefined;
  }
}

/** `position` is the entry's place in its own list, counted from 0. */
export function readEntry(value: unknown, position: number, baseUrl: string): ExtensionEntry | null {
  const entry = readOr(entrySchema, value, null);
  if (!entry || !isObject(value)) return null;
  const { image, link, ...rest } = entry;
  return present({
    key: entry.id ?? (entry.itemId || String(position)),
    ...rest,
    link: link && /^https?:\/\//i.test(link) ? link : undefined,
    imageUrl: urlOnOrigin(baseUrl, image),
    badge: readIfThere(entryExtras.badge, value.badge),
    detail: urlOnOrigin(baseUrl, readIfThere(entryExtras.detail, value.detail)),
    shareUrl: readShareUrl(value.shareUrl),
    media: readMediaRef(value.media, baseUrl) ?? undefined,
  });
}

export function parseFeedPage(value: unknown, baseUrl: string): FeedPage {
  const feed = readOr(feedSchema, value, null);
  if (!feed || !isObject(value)) throw new Error('The feed is not in the expected format.');
  const message = typeof value.message === 'string' ? value.message.trim().slice(0, MAX_FEED_MESSAGE) : '';
  return present({
    entries: feed.items.flatMap((item, position) => readEntry(item, position, baseUrl) ?? []),
    next: readOr(feedExtras.next, value.next, null),
    message: message || undefined,
    action: message ? readIfThere(feedExtras.action, value.action) : undefined,
  });
}

const startOf = (value: unknown): unknown[] => (Array.isArray(value) ? value.slice(0, MAX_LOOKED_AT) : []);

/** The first valid ones, each id once. */
function firstOf<T extends { id: string }>(
  value: unknown,
  max: number,
  readOne: (element: unknown) => T | null,
): T[] {
  const kept = new Map<string, T>();
  for (const element of startOf(value)) {
    if (kept.size === max) break;
    const one = readOne(element);
    if (one && !kept.has(one.id)) kept.set(one.id, one);
  }
  return [...kept.values()];
}

export function parseDetail(value: unknown, baseUrl: string): DetailPage {
  const title = isObject(value) && readOr(detailFields.title, value.title, null);
  if (!title) throw new ExtensionError('The extension sent a page the app cannot read.');
  const on = <T extends { id: string }>(one: T | null, path: (one: T) => string) =>
    one && urlOnOrigin(baseUrl, path(one)) ? one : null;
  return present({
    title,
    eyebrow: readIfThere(detailFields.eyebrow, value.eyebrow),
    imageUrl: urlOnOrigin(baseUrl, readIfThere(detailFields.image, value.image)),
    backdropUrl: urlOnOrigin(baseUrl, readIfThere(detailFields.backdrop, value.backdrop)),
    shape: readIfThere(detailFields.shape, value.shape),
    description: readIfThere(detailFields.description, value.description),
    shareUrl: readShareUrl(value.shareUrl),
    progress: readIfThere(detailFields.progress, value.progress),
    lines: startOf(value.lines)
      .flatMap((line) => readOr(detailFields.line, line, []))
      .slice(0, MAX_DETAIL_LINES),
    media: readMediaRef(value.media, baseUrl) ?? undefined,
    actions: firstOf(value.actions, MAX_DETAIL_ACTIONS, (action) =>
      on(readOr(detailActionSchema, action, null), ({ request }) => request.path),
    ),
    sections: firstOf(value.sections, MAX_SECTIONS_PER_PAGE, (section) =>
      on(readOr(sectionSchema, section, null), ({ feed }) => feed),
    ),
  });
}
