import { StyleSheet, Text, View } from 'react-native';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';
import Animated, { useAnimatedStyle, useSharedValue, withSpring } from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { scheduleOnRN } from 'react-native-worklets';
import { FLOATING_MINI_HEIGHT, useMiniPlayerVisible } from '@/navigation/tabBar';
import { haptic } from '@/platform/haptics';
import { useShowsPause } from '@/playback/groupGates';
import { activePlayback, openFullPlayer } from '@/playback/player';
import { setPlayerState, usePlayerStore } from '@/playback/store';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, motion, radius, sizes, spacing, type } from '@/theme/tokens';
import { tv } from '@/theme/tv';
import { Glass } from '@/ui/glass';
import { Icon, type IconName } from '@/ui/icon';
import { ItemImage } from '@/ui/itemImage';
import { Touchable } from '@/ui/touchable';
import { miniLine, pullsOpen } from './miniPlayerRules';

const ART_HEIGHT = scaled(38);
const ART_ASPECT = 16 / 9;
const ART_CORNER = scaled(radius.sm);
/** The bar follows the finger with some resistance. */
const PULL = 0.4;

/** Lies over the pages while it is visible. `above`: what stands below it at the bottom of the window. */
export function FloatingMiniPlayer({ above = 0 }: { above?: number }) {
  const visible = useMiniPlayerVisible();
  const { gutter, contentWidth } = useLayout();
  const { bottom } = useSafeAreaInsets();
  if (!visible) return null;
  const place = isTV
    ? { bottom: spacing.lg, width: contentWidth * 0.45 }
    : { bottom: bottom + above + spacing.sm, left: gutter };
  return (
    <View style={[styles.floating, { right: gutter }, place]}>
      <MiniPlayer />
    </View>
  );
}

/** At once: a server that is slow to hear of it keeps no dead bar on the screen. */
function closeMiniPlayer(): void {
  setPlayerState({ presentation: 'hidden' });
  void activePlayback.stop();
}

/** The bar that stands for what plays while no full-screen player is open. */
export function MiniPlayer() {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const item = usePlayerStore(({ now, picked }) => now?.item ?? picked);
  const line = usePlayerStore(miniLine);
  const failed = usePlayerStore(({ status }) => status === 'error');
  const showsPause = useShowsPause();
  const lift = useSharedValue(0);
  const lifted = useAnimatedStyle(() => ({ transform: [{ translateY: lift.get() }] }));
  const pull = Gesture.Pan()
    .enabled(!isTV)
    .activeOffsetY(-12)
    .failOffsetX([-20, 20])
    .onUpdate(({ translationY }) => lift.set(Math.min(0, translationY * PULL)))
    .onEnd(({ translationY, velocityY }) => {
      lift.set(withSpring(0, { ...motion.spring.smooth, velocity: velocityY }));
      if (pullsOpen(translationY, velocityY)) scheduleOnRN(openFullPlayer);
    });
  if (!item) return null;
  return (
    <GestureDetector gesture={pull}>
      <Animated.View style={[styles.place, lifted]}>
        <Glass scheme="auto" style={styles.bar}>
          <Touchable
            radius={isTV ? ART_CORNER : radius.pill}
            accessibilityRole="button"
            accessibilityLabel={`Now playing: ${item.Name ?? ''}. Opens the player`}
            onPress={openFullPlayer}
            containerStyle={styles.open}
            style={styles.title}
          >
            <ItemImage
              item={item}
              variant="landscape"
              width={ART_HEIGHT * ART_ASPECT}
              aspectRatio={ART_ASPECT}
              rounded={ART_CORNER}
              hideArtTitle
            />
            <View style={styles.texts}>
              <Text numberOfLines={1} style={styles.name}>
                {item.Name}
              </Text>
              <Text numberOfLines={1} style={styles.subtitle}>
                {line}
              </Text>
            </View>
          </Touchable>
          <BarButton
            icon={failed ? 'arrow.clockwise' : showsPause ? 'pause.fill' : 'play.fill'}
            label={failed ? 'Try Again' : showsPause ? 'Pause' : 'Play'}
            size={iconSize.md}
            color={c.text}
            onPress={() => {
              haptic('light');
              activePlayback.togglePlay();
            }}
          />
          <BarButton
            icon="xmark"
            label="Stop playback"
            size={iconSize.sm}
            color={c.text2}
            onPress={closeMiniPlayer}
          />
          <Progress />
        </Glass>
      </Animated.View>
    </GestureDetector>
  );
}

type BarButtonProps = { icon: IconName; label: string; size: number; color: string; onPress: () => void };

function BarButton({ icon, label, size, color, onPress }: BarButtonProps) {
  const styles = useStyles(makeStyles);
  return (
    <Touchable
      kind="icon"
      radius={radius.pill}
      hitSlop={6}
      accessibilityRole="button"
      accessibilityLabel={label}
      onPress={onPress}
      style={styles.button}
    >
      <Icon name={icon} size={scaled(size)} color={color} weight="semibold" />
    </Touchable>
  );
}

/** Steps too small to see are no reason to redraw. */
const STEPS = 400;

function Progress() {
  const styles = useStyles(makeStyles);
  const share = usePlayerStore(({ position, duration }) =>
    duration > 0 ? Math.round(Math.min(1, position / duration) * STEPS) / STEPS : 0,
  );
  return (
    <View style={styles.track}>
      <View style={[styles.fill, { transform: [{ translateX: `${(share - 1) * 100}%` }] }]} />
    </View>
  );
}

const makeStyles = createStyles(({ c, shadow }) => ({
  place: isTV ? {} : { width: '100%', maxWidth: 400, alignSelf: 'center' },
  bar: {
    ...shadow('floating'),
    // Nothing blurs the page behind it, whose texts would shine through.
    backgroundColor: c.surface,
    flexDirection: 'row',
    alignItems: 'center',
    gap: scaled(spacing.md),
    minHeight: scaled(FLOATING_MINI_HEIGHT),
    paddingLeft: scaled(isTV ? spacing.md : spacing.sm),
    paddingRight: scaled(spacing.xs),
    paddingVertical: isTV ? tv.focusRingWidth + tv.focusRingGap : 0,
    // On a TV the ring around the picture needs the corners.
    borderRadius: isTV ? scaled(radius.lg) : radius.pill,
  },
  open: { flex: 1 },
  title: { flexDirection: 'row', alignItems: 'center', gap: scaled(spacing.md) },
  texts: { flex: 1 },
  name: { ...font(type.tileTitle), color: c.text },
  subtitle: { ...font(type.caption1), color: c.text2 },
  button: {
    width: scaled(sizes.iconButton),
    height: scaled(sizes.iconButton),
    alignItems: 'center',
    justifyContent: 'center',
  },
  track: {
    position: 'absolute',
    left: spacing.xxl,
    right: spacing.xxl,
    bottom: 0,
    height: 2,
    borderRadius: 1,
    overflow: 'hidden',
    pointerEvents: 'none',
  },
  fill: { ...StyleSheet.absoluteFill, backgroundColor: c.accent },
}));

const styles = StyleSheet.create({ floating: { position: 'absolute', pointerEvents: 'box-none' } });
