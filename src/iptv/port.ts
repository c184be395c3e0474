// No IPTV provider can be added yet.

export type StreamCandidate = { url: string; isHls: boolean };

/** What a live or on-demand source resolves to: addresses in the order to try, or why none can play. */
export type StreamChoice = {
  candidates: StreamCandidate[];
  userAgent: string | null;
  unsupported: string | null;
};

export type LiveChannelRef = { id: string; name: string; group: string; logo: string | null };

export type LivePlayRequest = {
  channels: LiveChannelRef[];
  index: number;
  source: {
    providerId: string;
    resolve(channelId: string): Promise<StreamChoice>;
    /** Whose channel it is, where the list joins those of several providers. */
    titleOf?(channelId: string): { providerId: string; channelId: string };
  };
};

export type ExternalTitle = { id: string; kind: 'film' | 'episode'; name: string; seriesId?: string };
export type StreamQuality = { id: string; label: string; url: string; isHls: boolean };

export type ExternalPlayRequest = {
  items: ExternalTitle[];
  index: number;
  source: {
    providerId: string;
    label: string;
    /** The next title plays at the very end, not with the credits. */
    nextAtEnd?: boolean;
    resolve(title: ExternalTitle): Promise<StreamChoice>;
  };
  startSeconds?: number;
};

/** While the check says so, channel lists leave the memory once no screen holds them. */
export const setChannelLiteCheck = (_check: () => boolean): void => {};
/** Keeps the account's providers the same on all its devices, from the first call on. */
export const startIptvSync = (): void => {};
