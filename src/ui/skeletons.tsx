import { createContext, type ReactNode, use, useEffect, useState } from 'react';
import { type DimensionValue, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import Animated, {
  cancelAnimation,
  Easing,
  makeMutable,
  useAnimatedStyle,
  useReducedMotion,
  useSharedValue,
  withRepeat,
  withTiming,
} from 'react-native-reanimated';
import { curve } from '@/theme/easing';
import { gridLayout, type TileShape, useLayout } from '@/theme/layout';
import { scaled, withAlpha } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { motion, radius, sizes, spacing } from '@/theme/tokens';
import { tvm, tvRowInset, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { gradient } from './gradient';
import { SHAPES } from './imageRules';
import { LoadingFocus } from './loadingFocus';
import { TvPageTitle } from './tvPageFrame';

/** One clock for all blocks on screen, so that they shimmer in step. It runs only while there are any. */
const clock = makeMutable(0);
let shimmering = 0;

function joinShimmer() {
  shimmering += 1;
  if (shimmering === 1) {
    clock.set(0);
    clock.set(
      withRepeat(withTiming(1, { duration: motion.duration.skeletonCycle, easing: Easing.linear }), -1),
    );
  }
  return () => {
    shimmering -= 1;
    if (shimmering === 0) cancelAnimation(clock);
  };
}

type Band = ReturnType<typeof useBand>;
const useBand = () =>
  useAnimatedStyle(() => ({ transform: [{ translateX: `${(clock.get() * 3 - 1.5) * 100}%` }] }));

/** Where the light is in all blocks beneath. One style does for them all. */
const BandContext = createContext<Band | null>(null);

function Shimmering({ children }: { children: ReactNode }) {
  useEffect(joinShimmer, []);
  return <BandContext value={useBand()}>{children}</BandContext>;
}

function Shimmer() {
  const { c } = useTheme();
  const band = use(BandContext);
  const edge = withAlpha(c.surface3, 0);
  const light = gradient(`linear-gradient(90deg, ${edge}, ${c.surface3}, ${edge})`);
  return <Animated.View style={[StyleSheet.absoluteFill, light, band]} />;
}

export type SkeletonBlockProps = {
  width: DimensionValue;
  height: DimensionValue;
  radius?: number;
  style?: StyleProp<ViewStyle>;
};

export function SkeletonBlock({ width, height, radius: borderRadius = 0, style }: SkeletonBlockProps) {
  const { c } = useTheme();
  const still = useReducedMotion();
  return (
    <View style={[{ width, height, borderRadius, backgroundColor: c.surface2, overflow: 'hidden' }, style]}>
      {!still && <Shimmer />}
    </View>
  );
}

function Bar({ width, style }: { width: DimensionValue; style?: StyleProp<ViewStyle> }) {
  return (
    <SkeletonBlock width={width} height={sizes.skeletonBar} radius={sizes.skeletonBar / 2} style={style} />
  );
}

/** The two lines under a tile. */
function SkeletonText({ width }: { width: number }) {
  return (
    <View style={{ gap: 6, marginTop: 8 }}>
      <Bar width={width * 0.6} />
      <Bar width={width * 0.4} />
    </View>
  );
}

/** Told by a `Delayed` beneath it that a skeleton has been seen. */
const SkeletonShownContext = createContext<() => void>(() => {});

/** Quick loads show no skeleton at all. */
export function Delayed({ children }: { children: ReactNode }) {
  const onShown = use(SkeletonShownContext);
  const [shown, setShown] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => {
      setShown(true);
      onShown();
    }, sizes.skeletonDelay);
    return () => clearTimeout(timer);
  }, [onShown]);
  return shown ? <Shimmering>{children}</Shimmering> : null;
}

const FADE = { duration: 200, easing: curve(0.23, 1, 0.32, 1) };

function FadeIn({ children }: { children: ReactNode }) {
  const opacity = useSharedValue(0);
  useEffect(() => {
    opacity.set(withTiming(1, FADE));
  }, [opacity]);
  const style = useAnimatedStyle(() => ({ opacity: opacity.get() }));
  return <Animated.View style={[styles.fill, style]}>{children}</Animated.View>;
}

/** Around a screen's body: what replaces a skeleton that was seen fades in, anything else is just there. */
export function FadeInAfterLoad({ loading, children }: { loading: boolean; children: ReactNode }) {
  const [skeletonSeen, setSkeletonSeen] = useState(false);
  const [noteSeen] = useState(() => () => setSkeletonSeen(true));
  if (loading) return <SkeletonShownContext value={noteSeen}>{children}</SkeletonShownContext>;
  return skeletonSeen ? <FadeIn>{children}</FadeIn> : children;
}

export function Loading({ style, children }: { style?: StyleProp<ViewStyle>; children: ReactNode }) {
  return (
    <View accessible accessibilityRole="progressbar" accessibilityLabel="Loading" style={style}>
      {children}
    </View>
  );
}

/** A list that is still loading. */
export function LoadingState({ rows = 6, style }: { rows?: number; style?: StyleProp<ViewStyle> }) {
  const { gutter } = useLayout();
  const art = scaled(sizes.trackArt);
  const { marginLeft, marginRight } = tvRowInset(gutter);
  return (
    <LoadingFocus
      kind="row"
      radius={radius.md}
      height={art + spacing.md}
      style={{ top: spacing.lg - spacing.md / 2, left: marginLeft, right: marginRight }}
    >
      <Delayed>
        <Loading style={[styles.list, { paddingHorizontal: gutter }, style]}>
          {Array.from({ length: rows }, (_, row) => (
            <View key={row} style={styles.listRow}>
              <SkeletonBlock width={art} height={art} radius={6} />
              <View style={styles.fill}>
                <Bar width="60%" />
                <Bar width="40%" style={{ marginTop: 8 }} />
              </View>
            </View>
          ))}
        </Loading>
      </Delayed>
    </LoadingFocus>
  );
}

/** An item's page that is still loading. */
export function DetailSkeleton() {
  const { contentWidth, gutter } = useLayout();
  return (
    <Delayed>
      <Loading>
        <SkeletonBlock width={contentWidth} height={Math.round(Math.min(contentWidth * 0.5625, 420))} />
        <View style={[styles.detail, { paddingHorizontal: gutter }]}>
          <SkeletonBlock width="70%" height={scaled(28)} radius={8} style={styles.centred} />
          <Bar width="45%" style={styles.centred} />
          <SkeletonBlock width="100%" height={scaled(sizes.buttonHeight)} radius={radius.lg} />
          <Bar width="100%" />
          <Bar width="80%" />
        </View>
      </Loading>
    </Delayed>
  );
}

function tileRadius(shape: TileShape, tileWidth: number): number {
  if (shape === 'circle') return tileWidth / 2;
  if (isTvModern) return u(tvm.size.tileRadius);
  return shape === 'square' ? radius.sm : radius.md;
}

/** What LoadingFocus is to know of a tile. */
export const tilePlace = (shape: TileShape, width: number) => ({
  width,
  height: width / SHAPES[shape].aspect,
  radius: tileRadius(shape, width),
});

export function SkeletonTile({
  shape,
  width,
  caption = true,
}: {
  shape: TileShape;
  width: number;
  caption?: boolean;
}) {
  return (
    <View style={{ width }}>
      <SkeletonBlock width={width} height={width / SHAPES[shape].aspect} radius={tileRadius(shape, width)} />
      {caption && <SkeletonText width={width} />}
    </View>
  );
}

type GridSkeletonProps = {
  shape: TileShape;
  width?: number;
  /** Heads the page on a modern TV. */
  title?: string;
  /** On a TV the screen's focus begins on the first tile. */
  focusFirstTile?: boolean;
};

/** A grid of tiles that is still loading. */
export function GridSkeleton({ shape, width, title, focusFirstTile = true }: GridSkeletonProps) {
  const layout = useLayout();
  const grid = gridLayout(shape, width ?? layout.contentWidth, layout.tv, layout.width);
  const withTitle = isTvModern && !!title;
  const top = withTitle ? u(tvm.size.toolbarItemHeight) + u(28) : spacing.lg;
  return (
    <>
      {withTitle && (
        <View style={{ paddingHorizontal: grid.gutter }}>
          <TvPageTitle title={title} top={0} />
        </View>
      )}
      <LoadingFocus
        {...tilePlace(shape, grid.tileWidth)}
        firstFocus={focusFirstTile}
        style={{ top, left: grid.gutter }}
      >
        <Delayed>
          <Loading
            style={[
              styles.grid,
              {
                paddingTop: top,
                paddingHorizontal: grid.gutter,
                columnGap: grid.gap,
                rowGap: isTvModern ? u(36) : 20,
              },
            ]}
          >
            {Array.from({ length: grid.columns * 3 }, (_, tile) => (
              <SkeletonTile key={tile} shape={shape} width={grid.tileWidth} />
            ))}
          </Loading>
        </Delayed>
      </LoadingFocus>
    </>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  centred: { alignSelf: 'center' },
  list: { paddingTop: spacing.lg, gap: spacing.md },
  listRow: { flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  detail: { gap: spacing.lg, marginTop: spacing.xl },
  grid: { flexDirection: 'row', flexWrap: 'wrap' },
});
