import { usePathname } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import Animated, { FadeInDown, FadeOut, ReduceMotion } from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { TAB_BAR_HEIGHT, useTabBarOverlap } from '@/browse/tabBar';
import { usePlayerStore } from '@/playback/store';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { scaled } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { motion, radius, sizes, spacing } from '@/theme/tokens';
import { Sheet } from '@/ui/sheet';
import { closeUpdateCard, laterUpdate, updatesSupported, useUpdateStore } from './appUpdates';
import { Card } from './card';
import { appCard, type CardText, otaCard } from './cardText';
import { isBusy, type UpdateState } from './machine';
import { chooseUpdateCard, closeOtaCard, otaActive, snoozeOta, useOtaStore } from './ota';

const WIDTH = 340;

/** Over all pages: the card of the update that is to be told of, if any. */
export function UpdateCardHost() {
  const app = useUpdateStore(({ state }) => state);
  const ota = useOtaStore(({ state }) => state);
  const playing = usePlayerStore((state) => state.playing);
  const playerOpen = /^\/(player|now-playing)/.test(usePathname());
  const due = chooseUpdateCard(updatesSupported ? app : null, otaActive() ? ota : null, {
    playing,
    playerOpen,
  });
  // The TV's panel waits until the player is left.
  if (!due || (due === 'app' && isTV && playerOpen)) return null;
  const card = due === 'app' ? appCard(app) : otaCard(ota);
  if (!isTV) return <Corner card={card} />;
  return <Panel card={card} onClose={() => (due === 'app' ? leaveApp(app) : leaveOta(ota))} />;
}

function leaveApp(state: UpdateState): void {
  if (isBusy(state)) return;
  if (state.offer) laterUpdate();
  else closeUpdateCard();
}

function leaveOta({ phase }: UpdateState): void {
  if (phase.kind === 'ready') snoozeOta();
  else closeOtaCard();
}

/** It is hidden while the player is open. */
const comeBackLater = () => {};

function Panel({ card, onClose }: { card: CardText; onClose: () => void }) {
  return (
    <Sheet visible onClose={onClose} onMakeWay={comeBackLater}>
      <View style={styles.panel}>
        <Card card={card} />
      </View>
    </Sheet>
  );
}

/** Above the tabs of a phone or tablet, and beside what else floats there. */
function Corner({ card }: { card: CardText }) {
  const themed = useStyles(makeStyles);
  const { gutter, bp } = useLayout();
  const inset = Math.max(useSafeAreaInsets().bottom, spacing.sm);
  const bottom = inset + TAB_BAR_HEIGHT + useTabBarOverlap() + spacing.sm;
  return (
    <View style={styles.layer}>
      <Animated.View
        entering={FadeInDown.duration(motion.duration.base).reduceMotion(ReduceMotion.System)}
        exiting={FadeOut.duration(motion.duration.fast)}
        style={[
          themed.corner,
          { bottom, right: gutter },
          bp === 'compact' ? { left: gutter } : { width: scaled(WIDTH) },
        ]}
      >
        <Card card={card} />
      </Animated.View>
    </View>
  );
}

const styles = StyleSheet.create({
  layer: { position: 'absolute', inset: 0, zIndex: 900, pointerEvents: 'box-none' },
  panel: { paddingHorizontal: scaled(spacing.lg), paddingBottom: scaled(spacing.lg) },
});
const makeStyles = createStyles(({ c, shadow }) => ({
  corner: {
    ...shadow('floating'),
    position: 'absolute',
    padding: spacing.lg,
    borderRadius: radius.lg,
    borderWidth: sizes.hairline,
    borderColor: c.separator,
    backgroundColor: c.surface,
  },
}));
