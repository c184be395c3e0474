import type { Href } from 'expo-router';
import type { VodKind } from '@/iptv/vod/records';
import { useGroupAmong } from '@/navigation/groups';

// The pages of Live TV stand in the tab from which they were opened.

const LIVE_GROUPS = ['(live)', '(library)', '(home)'] as const;
export type LiveGroup = (typeof LIVE_GROUPS)[number];

export const useLiveGroup = (): LiveGroup => useGroupAmong(LIVE_GROUPS, '(library)');

export const liveTvHref = (group: LiveGroup) => `/(tabs)/${group}/live-tv` as const;
export const providersHref = (group: LiveGroup): Href => `${liveTvHref(group)}/providers`;

/** A new provider of that kind, or a known one by its id. */
export const providerFormHref = (
  group: LiveGroup,
  params: { kind: 'xtream' | 'm3u' } | { id: string },
): Href => ({
  pathname: `${liveTvHref(group)}/provider`,
  params,
});

export const shareHref = (group: LiveGroup, id: string): Href => ({
  pathname: `${liveTvHref(group)}/share`,
  params: { id },
});

export const vodHomeHref = (group: LiveGroup, kind: VodKind, providerId: string): Href => ({
  pathname: `${liveTvHref(group)}/${kind === 'film' ? 'films' : 'series'}`,
  params: { p: providerId },
});
