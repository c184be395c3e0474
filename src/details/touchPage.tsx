import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { Stack } from 'expo-router';
import { useState } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import Animated, {
  type AnimatedStyle,
  useAnimatedReaction,
  useAnimatedScrollHandler,
  useAnimatedStyle,
  useReducedMotion,
  useSharedValue,
} from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { scheduleOnRN } from 'react-native-worklets';
import { openItemMenu } from '@/actions/itemMenu';
import { useTabBottomPadding } from '@/browse/tabBar';
import { useHeaderEnd } from '@/navigation/screenOptions';
import { RefreshControl } from '@/platform/refreshControl';
import { LOW_WINDOW, useLayout } from '@/theme/layout';
import { scaled } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { iconSize, mediaColors, radius, sizes, spacing } from '@/theme/tokens';
import { Icon } from '@/ui/icon';
import { ItemImage } from '@/ui/itemImage';
import { usePullRefresh } from '@/ui/refresh';
import { Touchable } from '@/ui/touchable';
import { Hero } from './hero';
import { ART, heroHeight, isBig, solidHeaderAfter } from './heroLayout';
import type { DetailTop, PageProps } from './page';
import { TextBlock } from './textBlock';

/** A low window, that of a phone on its side, has no room for art above the text. */
const TWO_COLUMNS_FROM = { low: 600, high: 900 };
const WIDEST = 1280;
const WIDEST_ART = { square: 320, other: 260 };
const HEADER_BUTTON = 40;
/** Beside a phone's art on its side the play button needs room left of the small player. */
const LOW_ART = { square: 260, other: 200 };
/** Where the page's header ends, below the status bar. */
const HEADER = sizes.iconButton + spacing.lg;

/** An item's page on phones and tablets. */
export function TouchPage<Row>({
  top,
  beforeRows,
  rows = [],
  rowKey,
  renderRow,
  onEndReached,
  footer,
  sheets,
  onRefresh: refresh,
}: PageProps<Row>) {
  const { c } = useTheme();
  const { contentWidth, height: windowHeight } = useLayout();
  const insets = useSafeAreaInsets();
  const pageWidth = Math.min(contentWidth, WIDEST);
  const isLow = windowHeight < LOW_WINDOW;
  const twoColumns = contentWidth >= TWO_COLUMNS_FROM[isLow ? 'low' : 'high'];
  const height =
    isLow && twoColumns
      ? Math.round(0.4 * windowHeight)
      : heroHeight(top.kind, contentWidth, windowHeight, twoColumns);
  const big = isBig(top.kind);
  const { onScroll, movement, solid } = useHeroMovement(
    height,
    solidHeaderAfter(big, height, insets.top + HEADER),
  );
  const { refreshing, onRefresh } = usePullRefresh(refresh);
  const centred = { width: pageWidth, alignSelf: 'center' } as const;
  const Arrangement = twoColumns ? Columns : big ? UnderHero : UnderArt;
  return (
    <>
      <HeaderBar item={top.hasMenu ? top.item : null} solid={solid} overArt={big && !solid} />
      <Animated.FlatList
        data={rows as Row[]}
        keyExtractor={(row, index) => rowKey?.(row, index) ?? String(index)}
        renderItem={({ item: row, index }) => <View style={centred}>{renderRow?.(row, index)}</View>}
        ListHeaderComponent={
          <>
            <Arrangement top={top} height={height} pageWidth={pageWidth} movement={movement} />
            {beforeRows && <View style={centred}>{beforeRows}</View>}
          </>
        }
        ListFooterComponent={
          <>
            <View style={centred}>{footer}</View>
            <BottomRoom />
          </>
        }
        refreshControl={
          onRefresh && (
            <RefreshControl
              refreshing={refreshing}
              onRefresh={onRefresh}
              tint={c.text2}
              progressViewOffset={insets.top + HEADER}
            />
          )
        }
        onScroll={onScroll}
        scrollEventThrottle={16}
        onEndReached={onEndReached}
        windowSize={7}
        removeClippedSubviews
        style={[styles.list, { backgroundColor: c.bg }]}
      />
      {sheets}
    </>
  );
}

/** By itself: as the small player comes up with the first song, the page would be drawn anew with all its rows. */
const BottomRoom = () => <View style={{ height: useTabBottomPadding(2 * spacing.huge) }} />;

/** The picture scrolls at half the page's speed and grows when the page is pulled down. */
function useHeroMovement(height: number, solidAfter: number) {
  const still = useReducedMotion();
  const scrollY = useSharedValue(0);
  const [solid, setSolid] = useState(false);
  const onScroll = useAnimatedScrollHandler((event) => {
    scrollY.set(event.contentOffset.y);
  });
  useAnimatedReaction(
    () => scrollY.get() > solidAfter,
    (now, before) => {
      if (now !== (before ?? false)) scheduleOnRN(setSolid, now);
    },
  );
  const movement = useAnimatedStyle(() => {
    const y = scrollY.get();
    if (still) return { transform: [{ translateY: 0 }, { scale: 1 }] };
    return {
      transform: [
        { translateY: Math.min(y, height) / 2 },
        { scale: y < 0 ? 1 - y / Math.max(1, height) : 1 },
      ],
    };
  });
  return { onScroll, movement, solid };
}

type HeaderBarProps = { item: BaseItemDto | null; solid: boolean; overArt: boolean };

function HeaderBar({ item, solid, overArt }: HeaderBarProps) {
  const { c } = useTheme();
  const tint = overArt ? mediaColors.white : c.accent;
  const end = useHeaderEnd((HEADER_BUTTON - iconSize.md) / 2);
  return (
    <Stack.Screen
      options={{
        headerTintColor: tint,
        headerStyle: { backgroundColor: solid ? c.bg : mediaColors.transparent },
        headerRight: () =>
          item && (
            <Touchable
              kind="icon"
              radius={20}
              hitSlop={8}
              accessibilityRole="button"
              accessibilityLabel="More actions"
              onPress={() => openItemMenu(item)}
              containerStyle={end}
              style={styles.headerButton}
            >
              <Icon name="ellipsis" size={iconSize.md} color={tint} weight="semibold" />
            </Touchable>
          ),
      }}
    />
  );
}

type ArrangementProps = {
  top: DetailTop;
  height: number;
  pageWidth: number;
  movement: StyleProp<AnimatedStyle<ViewStyle>>;
};

/** A phone's page of a film, a show or an episode. */
function UnderHero({ top, height, movement }: ArrangementProps) {
  const { gutter } = useLayout();
  const overlap = scaled(top.kind === 'backdrop' ? 120 : 36);
  return (
    <>
      <Hero item={top.item} height={height} style={movement} />
      <View style={{ marginTop: -overlap, paddingHorizontal: gutter }}>
        <TextBlock top={top} centered />
      </View>
    </>
  );
}

/** A phone's page of an album, an artist, a person or a playlist. */
function UnderArt({ top }: ArrangementProps) {
  const { gutter } = useLayout();
  const insets = useSafeAreaInsets();
  const width = scaled(top.kind === 'circle' ? sizes.personArt : sizes.albumArt);
  return (
    <View
      style={[styles.underArt, { paddingHorizontal: gutter, paddingTop: Math.max(100, insets.top + HEADER) }]}
    >
      <View style={styles.artRoom}>
        <Art top={top} width={width} />
      </View>
      <TextBlock top={top} centered />
    </View>
  );
}

/** A tablet's page: the art beside the text. */
function Columns({ top, height, pageWidth, movement }: ArrangementProps) {
  const { gutter, height: windowHeight } = useLayout();
  const isLow = windowHeight < LOW_WINDOW;
  const big = isBig(top.kind);
  const widest = isLow ? LOW_ART : WIDEST_ART;
  const width = Math.min(
    Math.round(0.4 * (pageWidth - 2 * gutter)),
    top.kind === 'square' ? widest.square : widest.other,
  );
  return (
    <>
      {big && <Hero item={top.item} height={height} style={movement} />}
      <View
        style={[
          styles.columns,
          { width: pageWidth, paddingHorizontal: gutter },
          {
            marginTop: big
              ? (isLow && top.kind === 'wide' ? -0.25 : -0.45) * height
              : (isLow ? 1.5 : 2) * spacing.huge,
          },
        ]}
      >
        <Art top={top} width={width} />
        <View style={[styles.textColumn, !isLow && styles.lower]}>
          <TextBlock top={top} centered={false} playWidth={width} />
        </View>
      </View>
    </>
  );
}

function Art({ top: { item, kind }, width }: { top: DetailTop; width: number }) {
  const { shadow } = useTheme();
  const { variant, aspect } = ART[kind];
  const corner = kind === 'circle' ? width / 2 : kind === 'square' ? radius.lg : radius.md;
  return (
    <View style={[shadow('raised'), { width, borderRadius: corner }]}>
      <ItemImage
        item={item}
        variant={variant}
        width={width}
        aspectRatio={aspect}
        rounded={corner}
        circle={kind === 'circle'}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  list: { flex: 1 },
  headerButton: {
    width: HEADER_BUTTON,
    height: HEADER_BUTTON,
    alignItems: 'center',
    justifyContent: 'center',
  },
  underArt: { alignItems: 'center', gap: spacing.lg },
  artRoom: { marginBottom: spacing.sm },
  columns: {
    flexDirection: 'row',
    alignItems: 'flex-start',
    alignSelf: 'center',
    gap: spacing.xxxl,
  },
  textColumn: { flex: 1 },
  lower: { paddingTop: 2 * spacing.huge },
});
