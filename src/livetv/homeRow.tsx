/*
 * Shows the user's own channels as a row of tiles on Home, ending in a tile that opens all of Live
 * TV. Favourites and recently watched channels are merged into one list without duplicates and
 * capped at 20. That same list is drawn and handed to the player along with the pressed channel.
 * Without any provider the row draws nothing.
 */
import { router } from 'expo-router';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { RowHeader } from '@/browse/rowHeader';
import { TileCaption } from '@/browse/tvCaption';
import { useProviders } from '@/iptv/hooks';
import type { ProviderChannel } from '@/iptv/merged';
import { useMergedLists } from '@/iptv/mergedHooks';
import { useLayout } from '@/theme/layout';
import { font } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { iconSize, radius, spacing, type } from '@/theme/tokens';
import { Icon } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';
import { ChannelLogo } from './channelLogo';
import { liveTvHref, useLiveGroup } from './links';
import { playMerged } from './playing';

const HOME_ROW_MAX = 20;

/** Favourites first, then what was watched last. */
function homeRowChannels(
  favourites: readonly ProviderChannel[],
  recents: readonly ProviderChannel[],
  max = HOME_ROW_MAX,
): ProviderChannel[] {
  // A Map keeps the order of insertion, and the first entry for a key wins. Favourites A and B
  // with recents B and C give A, B, C: B keeps its place among the favourites. The cut to `max`
  // comes last, so duplicates don't use up places, and many favourites can push out all the
  // recents.
  const byKey = new Map<string, ProviderChannel>();
  for (const row of [...favourites, ...recents]) if (!byKey.has(row.key)) byKey.set(row.key, row);
  return [...byKey.values()].slice(0, max);
}

/** The user's channels on Home; phones and tablets have no other door to Live TV there. */
export function LiveTvHomeRow() {
  const providers = useProviders();
  const { favourites, recents } = useMergedLists(providers.length > 0);
  const group = useLiveGroup();
  const { gutter, gap, sectionGap, rowTile } = useLayout();
  // Comes after all the hooks, which have to run even when there is nothing to show.
  if (!providers.length) return null;
  const open = () => router.push(liveTvHref(group));
  const channels = homeRowChannels(favourites, recents);
  // Several providers may carry channels of the same name, so the tile then tells which provider
  // it is. With just one that would say nothing new, and the group stands there instead.
  const about = ({ providerId, channel }: ProviderChannel) =>
    providers.length > 1 ? providers.find(({ id }) => id === providerId)?.name : channel.group;
  return (
    <View style={{ marginTop: sectionGap }}>
      <RowHeader title="Live TV" onSeeAll={open} />
      <ScrollView
        horizontal
        showsHorizontalScrollIndicator={false}
        decelerationRate="fast"
        contentContainerStyle={{ paddingHorizontal: gutter, gap }}
      >
        {channels.map((row) => (
          <ChannelTile
            key={row.key}
            channel={row.channel}
            subtitle={about(row)}
            width={rowTile.thumb}
            onPress={() => playMerged(channels, row)}
          />
        ))}
        <AllChannelsTile width={rowTile.thumb} onPress={open} />
      </ScrollView>
    </View>
  );
}

/**
 * Height for a 16:9 picture: a width of 320 gives 180. Both kinds of tile use it, so they line up
 * in the row.
 */
const artOf = (width: number) => ({ width, height: (width * 9) / 16 });

type ChannelTileProps = {
  channel: ProviderChannel['channel'];
  subtitle?: string;
  width: number;
  onPress(): void;
};

/**
 * The logo's plate takes 55 % of the picture's height: for a tile 320 wide that is 99 of 180. It
 * has the same background colour as the picture area, so no edge shows between them.
 */
function ChannelTile({ channel: { name, logo }, subtitle, width, onPress }: ChannelTileProps) {
  const { c } = useTheme();
  const art = artOf(width);
  return (
    <Touchable
      kind="tile"
      radius={radius.md}
      accessibilityRole="button"
      accessibilityLabel={[name, subtitle].filter(Boolean).join(', ')}
      accessibilityHint="Plays the channel"
      onPress={onPress}
      style={{ width }}
    >
      <View style={[styles.art, art, { backgroundColor: c.surface2 }]}>
        <ChannelLogo uri={logo} name={name} size={Math.round(art.height * 0.55)} />
      </View>
      <TileCaption title={name} sub={subtitle} keepSubLine />
    </Touchable>
  );
}

/**
 * Follows the channels whatever their number, so a user with a provider but no favourites or
 * recents still finds a way into Live TV here.
 */
function AllChannelsTile({ width, onPress }: { width: number; onPress(): void }) {
  const { c } = useTheme();
  return (
    <Touchable
      kind="tile"
      radius={radius.md}
      accessibilityRole="button"
      accessibilityLabel="All channels"
      onPress={onPress}
    >
      <View style={[styles.art, artOf(width), { backgroundColor: c.accentSoft }]}>
        <Icon name="square.grid.2x2" size={iconSize.lg} color={c.accent} />
        <Text style={[styles.all, { color: c.accent }]}>All channels</Text>
      </View>
    </Touchable>
  );
}

/**
 * Made once for all tiles, so it holds no colours: those depend on the theme and are added at each
 * render.
 */
const styles = StyleSheet.create({
  art: { borderRadius: radius.md, alignItems: 'center', justifyContent: 'center', gap: spacing.sm },
  all: font(type.headline),
});
