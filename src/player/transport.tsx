import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { useShowsPause } from '@/playback/groupGates';
import { isLive, usePlayerStore } from '@/playback/store';
import { SKIP_OPTIONS, usePlaybackSettings } from '@/settings/playback';
import { isTvModern } from '@/theme/tvLook';
import { zapNow } from './live';
import { transportSizes as sizes, usePlayerInsets } from './metrics';
import { RoundButton } from './roundButton';
import { holdPlayButton, noteButtonFocus, skip, togglePlay, usePlayerScreen } from './screenState';
import { c } from './tokens';

const noteFocus = noteButtonFocus('center');

/** In a low window the card of a channel reaches up to the middle. */
const CARD_ROOM = 100;

/** Play and the skips, in the middle of the picture. `takesFocus`: the remote's focus begins here. */
export function Transport({ takesFocus }: { takesFocus: boolean }) {
  const showsPause = useShowsPause();
  const seeks = usePlayerStore(({ now }) => !isLive(now));
  const hasChannels = usePlayerStore(({ now }) => !!now?.live);
  const { low } = usePlayerInsets();
  const busy = useBusy();
  const below = usePlayerScreen(({ bar, card }) => bar ?? card);
  const scrubbing = usePlayerScreen((state) => state.scrubbing);
  const back = usePlaybackSettings((state) => state.skipBackSeconds);
  const forward = usePlaybackSettings((state) => state.skipForwardSeconds);
  return (
    // Out of sight only: a button that went away would take the remote's focus with it.
    <View
      aria-hidden={scrubbing}
      style={[styles.room, low && hasChannels && styles.raised, scrubbing && styles.unseen]}
    >
      <View style={styles.row}>
        {seeks && <SkipButton direction="back" seconds={back} />}
        {hasChannels && <ChannelButton step={-1} />}
        <RoundButton
          icon={busy ? undefined : showsPause ? 'pause.fill' : 'play.fill'}
          label={showsPause ? 'Pause' : 'Play'}
          size={sizes.play}
          glyph={sizes.playGlyph}
          haptic
          preferredFocus={takesFocus}
          onFocusChange={noteFocus}
          nextFocusDown={below}
          tvRef={holdPlayButton}
          onPress={togglePlay}
        >
          {/* The focused plate is white in the modern TV look. */}
          {busy && <Spinner color={isTvModern ? c.text3 : c.textOnMedia} />}
        </RoundButton>
        {seeks && <SkipButton direction="forward" seconds={forward} />}
        {hasChannels && <ChannelButton step={1} />}
      </View>
    </View>
  );
}

const useBusy = () =>
  usePlayerStore(
    ({ status, error }) => status === 'loading' || status === 'buffering' || (status === 'idle' && !error),
  );

const Spinner = ({ color }: { color: string }) => <ActivityIndicator size="large" color={color} />;

/** Tells that the picture is on its way while no play button does. */
export function BusySign() {
  return (
    useBusy() && (
      <View style={[styles.room, styles.untouched]}>
        <Spinner color={c.textOnMedia} />
      </View>
    )
  );
}

function SkipButton({ direction, seconds }: { direction: 'back' | 'forward'; seconds: number }) {
  const bar = usePlayerScreen((state) => state.bar);
  const isBack = direction === 'back';
  const drawn = SKIP_OPTIONS.find((option) => option === seconds) ?? 10;
  return (
    <RoundButton
      icon={isBack ? `gobackward.${drawn}` : `goforward.${drawn}`}
      label={isBack ? `Back ${seconds} seconds` : `Forward ${seconds} seconds`}
      size={sizes.skip}
      glyph={sizes.skipGlyph}
      onFocusChange={noteFocus}
      nextFocusDown={bar}
      onPress={() => skip(isBack ? -seconds : seconds)}
    />
  );
}

function ChannelButton({ step }: { step: 1 | -1 }) {
  const card = usePlayerScreen((state) => state.card);
  return (
    <RoundButton
      icon={step < 0 ? 'backward.end.fill' : 'forward.end.fill'}
      label={step < 0 ? 'Previous channel' : 'Next channel'}
      size={sizes.skip}
      glyph={sizes.skipGlyph}
      onFocusChange={noteFocus}
      nextFocusDown={card}
      onPress={() => zapNow(step)}
    />
  );
}

const styles = StyleSheet.create({
  room: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'box-none',
  },
  raised: { bottom: CARD_ROOM },
  untouched: { pointerEvents: 'none' },
  unseen: { opacity: 0 },
  row: { flexDirection: 'row', alignItems: 'center', gap: sizes.gap, pointerEvents: 'box-none' },
});
