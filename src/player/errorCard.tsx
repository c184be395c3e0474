/*
 * Puts a card over the picture when playback has failed, with the reason from the player store and
 * two ways on. Trying again first looks for a channel that is being chosen and otherwise has the
 * video session retry; closing leaves the player. The modern TV look takes the player's own action
 * buttons, everything else the `CardButton` below, and either way "Try Again" asks for the focus
 * on a TV.
 */
import { StyleSheet, Text, View } from 'react-native';
import { usePlayerStore } from '@/playback/store';
import { isTV } from '@/theme/flags';
import { font } from '@/theme/text';
import { radius, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Touchable } from '@/ui/touchable';
import { videoSession } from '@/video/session';
import { closePlayer } from './leaving';
import { watchChoice } from './live';
import { PlayerAction } from './roundButton';
import { c, pt, playerTvModern as tv } from './tokens';

/** Playback failed: says why, and offers another try or the way out. */
export function ErrorCard() {
  const error = usePlayerStore((state) => state.error);
  // Just moves the card up in the modern TV look.
  const hasChannel = usePlayerStore(({ now }) => !!now?.live);
  // `watchChoice` gives true once it has passed on the select of a channel being chosen. The
  // failed one is then not tried again, as that would compete with the new choice.
  const retry = () => {
    if (!watchChoice()) videoSession().retry();
  };
  // The room fills the screen to centre the card, but `box-none` leaves touches beside the card to
  // what lies beneath. The message shows a general sentence when the error is empty as well as
  // when there is none.
  return (
    <View style={[styles.room, isTvModern && hasChannel && styles.raised]}>
      <View accessibilityLiveRegion="assertive" style={styles.card}>
        <Text accessibilityRole="header" style={styles.title}>
          Playback stopped
        </Text>
        <Text style={styles.message}>{error || 'The video could not be played.'}</Text>
        <View style={styles.actions}>
          {isTvModern ? (
            <>
              <PlayerAction variant="primary" label="Try Again" preferredFocus onPress={retry} />
              <PlayerAction label="Close" onPress={closePlayer} />
            </>
          ) : (
            <>
              <CardButton primary label="Try Again" onPress={retry} />
              <CardButton label="Close" onPress={closePlayer} />
            </>
          )}
        </View>
      </View>
    </View>
  );
}

type CardButtonProps = { label: string; primary?: boolean; onPress: () => void };

/**
 * `primary` sets the colours and also asks for the first focus on a TV, so one button of a card
 * should have it. The container's `flex: 1` gives the buttons of a row equal widths.
 */
function CardButton({ label, primary = false, onPress }: CardButtonProps) {
  return (
    <Touchable
      kind="button"
      radius={radius.lg}
      accessibilityRole="button"
      accessibilityLabel={label}
      hasTVPreferredFocus={isTV && primary}
      onPress={onPress}
      containerStyle={styles.share}
      style={[styles.button, primary && styles.primary]}
    >
      <Text style={[styles.buttonText, primary && styles.primaryText]}>{label}</Text>
    </Touchable>
  );
}

/**
 * The look is chosen once, as the module loads. `raised` replaces the room's bottom of 0 by 430
 * units; since the card is centred in what remains, it moves up by half of that, 215.
 */
const styles = StyleSheet.create({
  room: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    alignItems: 'center',
    justifyContent: 'center',
    padding: isTvModern ? u(tv.safeX) : spacing.xl,
    pointerEvents: 'box-none',
  },
  /** Above the title, which stands on the card of the channel. */
  raised: { bottom: u(430) },
  card: {
    width: '100%',
    maxWidth: isTvModern ? u(tv.errorWidth) : pt(360),
    borderRadius: isTvModern ? u(tv.errorRadius) : pt(radius.xl),
    padding: isTvModern ? u(tv.errorPad) : pt(spacing.xl),
    gap: isTvModern ? u(tv.rowGap) : pt(spacing.sm),
    backgroundColor: c.surface,
  },
  title: isTvModern
    ? { ...tvFont({ ...tvm.type.rowTitle, ...tv.errorTitle }), color: c.text }
    : { ...font(type.headline), color: c.text },
  message: isTvModern
    ? { ...tvFont(tvm.type.body), color: c.text2 }
    : { ...font(type.subheadline), color: c.text2 },
  actions: {
    flexDirection: 'row',
    gap: isTvModern ? u(tvm.size.actionGap) : pt(spacing.md),
    marginTop: isTvModern ? u(tv.rowGap) : pt(spacing.md),
  },
  share: { flex: 1 },
  button: {
    minHeight: pt(44),
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: pt(radius.lg),
    backgroundColor: c.surface3,
  },
  primary: { backgroundColor: c.accent },
  buttonText: { ...font(type.callout), fontWeight: '600', color: c.text },
  primaryText: { color: c.onAccent },
});
