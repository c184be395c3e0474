import type { StreamChoice } from '@/iptv/playRequests';

// What channels and the titles of providers have in common.

export const NOTHING_TO_TRY: StreamChoice = { candidates: [], userAgent: null, unsupported: null };

/** What a player says of a failure, unless it speaks of its own parts or tells an address: logins of providers stand in there. */
export const speakable = (text: string | undefined): string | null =>
  text && /\s/.test(text.trim()) && !/https?:|\/\/|exception|::|[A-Z]_[A-Z]/i.test(text) ? text : null;

/** Other apps show the picture of what plays: no address of this device's own. */
export const webAddress = (url: string | null | undefined): string | null =>
  url && /^https?:\/\//i.test(url) ? url : null;
