import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { StyleSheet, Text, View } from 'react-native';
import { GestureDetector } from 'react-native-gesture-handler';
import Animated from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useSession } from '@/accounts/session';
import { useLike } from '@/actions/like';
import { useAudioStore } from '@/audio/store';
import { FLOATING_MINI_HEIGHT, useMiniPlayerVisible } from '@/browse/tabBar';
import { ChannelLogo } from '@/livetv/channelLogo';
import { haptic } from '@/platform/haptics';
import { useShowsPause } from '@/playback/groupGates';
import { activePlayback, openFullPlayer } from '@/playback/player';
import { type PlayerState, usePlayerStore } from '@/playback/store';
import { miniPlayerChips, useEntries } from '@/registry/faces';
import { isTV } from '@/theme/flags';
import { LOW_WINDOW, useLayout } from '@/theme/layout';
import { font, scaled, TITLE_GROWTH } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, radius, sizes, spacing, type } from '@/theme/tokens';
import { tv } from '@/theme/tv';
import { Glass } from '@/ui/glass';
import { Icon, type IconName } from '@/ui/icon';
import { ItemImage } from '@/ui/itemImage';
import { Touchable } from '@/ui/touchable';
import { closeMiniPlayer, useBarGestures } from './miniPlayerGestures';
import { miniLine } from './miniPlayerRules';

const ART_HEIGHT = scaled(38);
const LOGO_HEIGHT = scaled(30);
const ART_ASPECT = 16 / 9;
const ART_CORNER = scaled(radius.sm);
const WIDTH_ASIDE = 320;

/** Lies over the pages while it is visible. `above`: what stands below it at the bottom of the window. */
export function FloatingMiniPlayer({ above = 0 }: { above?: number }) {
  const visible = useMiniPlayerVisible();
  const isAudio = usePlayerStore(playsAudio);
  const { gutter, contentWidth, height } = useLayout();
  const { bottom } = useSafeAreaInsets();
  // A TV has music in its menu.
  if (!visible || (isTV && isAudio)) return null;
  // On a phone on its side it leaves the page's own buttons free.
  const reach = height < LOW_WINDOW ? { width: WIDTH_ASIDE } : { left: gutter };
  const place = isTV
    ? { bottom: spacing.lg, width: contentWidth * 0.45 }
    : { bottom: bottom + above + spacing.sm, ...reach };
  return (
    <View style={[styles.floating, { right: gutter }, place]}>
      <MiniPlayer />
    </View>
  );
}

const playsAudio = ({ owner }: PlayerState) => owner === 'audio';

/** The bar that stands for what plays while no full-screen player is open. */
export function MiniPlayer() {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const item = usePlayerStore(({ now, picked }) => now?.item ?? picked);
  const channel = usePlayerStore(({ now }) => now?.live?.channels[now.live.index]);
  const isAudio = usePlayerStore(playsAudio);
  const isSong = usePlayerStore(({ now }) => now?.kind === 'audio');
  const failed = usePlayerStore(({ status }) => status === 'error');
  const hasAccount = useSession() !== null;
  const showsPause = useShowsPause();
  const { gesture, lifted, shifted } = useBarGestures(isAudio);
  const chips = useEntries(miniPlayerChips);
  if (!item) return null;
  return (
    <GestureDetector gesture={gesture}>
      <Animated.View style={[styles.place, lifted]}>
        <Glass scheme="auto" style={styles.bar}>
          <Touchable
            radius={isTV ? ART_CORNER : radius.pill}
            accessibilityRole="button"
            accessibilityLabel={`Now playing: ${item.Name ?? ''}. Opens the player`}
            accessibilityActions={isAudio ? [{ name: 'stop', label: 'Stop' }] : undefined}
            onAccessibilityAction={closeMiniPlayer}
            onPress={openFullPlayer}
            containerStyle={styles.open}
            style={styles.title}
          >
            {channel ? (
              <ChannelLogo uri={channel.logo} name={channel.name} size={LOGO_HEIGHT} />
            ) : (
              <ItemImage
                item={item}
                variant={isAudio ? 'square' : 'landscape'}
                width={isAudio ? ART_HEIGHT : ART_HEIGHT * ART_ASPECT}
                aspectRatio={isAudio ? 1 : ART_ASPECT}
                rounded={ART_CORNER}
                hideArtTitle
              />
            )}
            <Animated.View style={[styles.texts, shifted]}>
              <Text numberOfLines={1} maxFontSizeMultiplier={TITLE_GROWTH} style={styles.name}>
                {item.Name}
              </Text>
              <SecondLine />
            </Animated.View>
          </Touchable>
          {chips.map(({ id, component: Chip }) => (
            <Chip key={id} />
          ))}
          <View style={styles.buttons}>
            {isSong && hasAccount && <LikeButton item={item} />}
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
            {isAudio ? (
              <BarButton
                icon="forward.fill"
                label="Next track"
                size={20}
                color={c.text}
                onPress={activePlayback.next}
              />
            ) : (
              <BarButton
                icon="xmark"
                label="Stop playback"
                size={iconSize.sm}
                color={c.text2}
                onPress={closeMiniPlayer}
              />
            )}
          </View>
          <Progress />
        </Glass>
      </Animated.View>
    </GestureDetector>
  );
}

function SecondLine() {
  const styles = useStyles(makeStyles);
  const source = useAudioStore(({ queue }) => queue.source?.name);
  const line = usePlayerStore((state) => miniLine(state, source));
  return (
    <Text numberOfLines={1} maxFontSizeMultiplier={TITLE_GROWTH} style={styles.subtitle}>
      {line}
    </Text>
  );
}

function LikeButton({ item }: { item: BaseItemDto }) {
  const { c } = useTheme();
  const { liked, toggle } = useLike(item);
  return (
    <BarButton
      icon={liked ? 'heart.fill' : 'heart'}
      label={liked ? 'Unlike' : 'Like'}
      size={20}
      color={liked ? c.accent : c.text}
      onPress={() => {
        haptic('selection');
        toggle();
      }}
    />
  );
}

/** Not to the sides, where the next button begins. */
const REACH = { top: 6, bottom: 6 };

type BarButtonProps = { icon: IconName; label: string; size: number; color: string; onPress: () => void };

function BarButton({ icon, label, size, color, onPress }: BarButtonProps) {
  const styles = useStyles(makeStyles);
  return (
    <Touchable
      kind="icon"
      radius={radius.pill}
      hitSlop={REACH}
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
    paddingVertical: isTV ? tv.focusRingWidth + tv.focusRingGap : spacing.xs,
    // On a TV the ring around the picture needs the corners.
    borderRadius: isTV ? scaled(radius.lg) : radius.pill,
  },
  open: { flex: 1 },
  title: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: scaled(spacing.md),
    minHeight: isTV ? undefined : FLOATING_MINI_HEIGHT,
  },
  texts: { flex: 1 },
  buttons: { flexDirection: 'row' },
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
    // Where the bar's lower edge is straight.
    left: scaled(FLOATING_MINI_HEIGHT) / 2 + spacing.xs,
    right: scaled(FLOATING_MINI_HEIGHT) / 2 + spacing.xs,
    bottom: 0,
    height: 2,
    borderRadius: 1,
    overflow: 'hidden',
    pointerEvents: 'none',
  },
  fill: { ...StyleSheet.absoluteFill, backgroundColor: c.accent },
}));

const styles = StyleSheet.create({
  floating: { position: 'absolute', pointerEvents: 'box-none' },
});
