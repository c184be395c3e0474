import { ALL_GROUP, type ChannelGroup, FAVOURITES_GROUP, RECENTS_GROUP } from './lists';

// What stands in the column beside the channels.

export const SEARCH_ENTRY = 'search';
export const PROVIDERS_ENTRY = 'providers';
const providerEntryKey = (providerId: string): string => `provider:${providerId}`;

export type ProviderLabel = { providerId: string; label: string };
/** Films or series of a provider. */
export type VodSection = { key: 'films' | 'series'; label: string };

export type BrowseEntry =
  | { kind: 'heading'; key: string; label: string }
  | ({ kind: 'provider'; key: string } & ProviderLabel)
  | { kind: 'search'; key: string }
  | { kind: 'group'; key: string; group: ChannelGroup }
  | { kind: 'section'; key: string; section: VodSection }
  | { kind: 'providers'; key: string };

const heading = (key: string, label: string): BrowseEntry => ({
  kind: 'heading',
  key: `heading:${key}`,
  label,
});
const groupEntry = (group: ChannelGroup): BrowseEntry => ({ kind: 'group', key: group.key, group });
const search: BrowseEntry = { kind: 'search', key: SEARCH_ENTRY };
const toProviders: BrowseEntry = { kind: 'providers', key: PROVIDERS_ENTRY };

const providerEntries = (providers: readonly ProviderLabel[]): BrowseEntry[] =>
  providers.length < 2
    ? []
    : [
        heading('providers', 'Providers'),
        ...providers.map(
          (provider): BrowseEntry => ({
            kind: 'provider',
            key: providerEntryKey(provider.providerId),
            ...provider,
          }),
        ),
      ];

const isOwn = ({ key }: ChannelGroup) =>
  key !== FAVOURITES_GROUP && key !== RECENTS_GROUP && key !== ALL_GROUP;

export function browseEntries(
  groups: readonly ChannelGroup[],
  sections: readonly VodSection[] = [],
  providers: readonly ProviderLabel[] = [],
): BrowseEntry[] {
  const own = groups.filter((group) => isOwn(group) && group.count > 0);
  const common = groups.filter((group) => !isOwn(group));
  const isShown = ({ key, count }: ChannelGroup) => key === ALL_GROUP || count > 0;
  return [
    ...providerEntries(providers),
    search,
    ...common.filter(isShown).map(groupEntry),
    // Without any, Favourites stands behind the channels.
    ...common.filter((group) => group.key === FAVOURITES_GROUP && !isShown(group)).map(groupEntry),
    ...sections.map((section): BrowseEntry => ({ kind: 'section', key: `section:${section.key}`, section })),
    ...(own.length ? [heading('groups', 'Groups'), ...own.map(groupEntry)] : []),
    toProviders,
  ];
}

export const mergedBrowseEntries = (
  favouriteCount: number,
  recentCount: number,
  providers: readonly ProviderLabel[],
): BrowseEntry[] => [
  ...providerEntries(providers),
  search,
  groupEntry({ key: FAVOURITES_GROUP, label: 'Favourites', count: favouriteCount }),
  groupEntry({ key: RECENTS_GROUP, label: 'Recently watched', count: recentCount }),
  toProviders,
];

export function mergedDefaultGroup(favouriteCount: number, recentCount: number, current: string): string {
  if (current === FAVOURITES_GROUP || current === RECENTS_GROUP) return current;
  return favouriteCount || !recentCount ? FAVOURITES_GROUP : RECENTS_GROUP;
}

export const defaultGroup = (groups: readonly ChannelGroup[]): string =>
  groups.some(({ key, count }) => key === FAVOURITES_GROUP && count > 0) ? FAVOURITES_GROUP : ALL_GROUP;

export const resolveGroup = (groups: readonly ChannelGroup[], wanted: string | null): string =>
  wanted && groups.some(({ key }) => key === wanted) ? wanted : defaultGroup(groups);
