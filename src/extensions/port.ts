import type { ExternalPlayRequest } from '@/iptv/playRequests';

// The media of extensions: they can't be played yet.

/** Sends what the extensions are still to be told about playback. */
export const flushExtensionReports = async (): Promise<void> => {};

/** A video or song of an extension, as a screen asks to play it. */
export type ExtensionMediaRequest = {
  extension: string;
  mediaId: string;
  /** Where the extension describes the stream. A download does without. */
  playback?: string;
  title?: string;
  subtitle?: string;
  image?: string;
  /** In seconds, like the place to begin at: without it the extension says where. */
  duration?: number;
  startSeconds?: number;
};
/** The title to play, or a text that tells the user why there is none. */
export const extensionPlayRequest = (
  _media: ExtensionMediaRequest,
): { request: ExternalPlayRequest } | { error: string } => ({ error: 'This title cannot play.' });

/** The same, from a download on this device; null when there is none to play. */
export const extensionLocalPlay = (_media: ExtensionMediaRequest): ExternalPlayRequest | null => null;
