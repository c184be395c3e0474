import type { VodSection } from '@/iptv/browseColumn';
import type { VodKind } from '@/iptv/vod/records';
import type { IconName } from '@/ui/icon';

/** What a provider has besides channels. */
export type LiveTvSection = VodSection & { kind: VodKind; icon: IconName };

const films: LiveTvSection = { key: 'films', kind: 'film', label: 'Films', icon: 'film' };
const series: LiveTvSection = { key: 'series', kind: 'series', label: 'Series', icon: 'tv' };

export const LIVE_TV_SECTIONS = [films, series];
export const sectionOf = (key: VodSection['key']): LiveTvSection => (key === 'films' ? films : series);
