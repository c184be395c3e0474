/*
 * Stacks the player's controls over the picture: the gradients lie lowest, then come the top bar,
 * the registered pills, the transport and the bottom bar. The top bar reports its height, which
 * places the pills beneath it. Where the focus goes is decided once per mount and handed down to
 * the transport or the bottom bar.
 */
import { LinearGradient } from 'expo-linear-gradient';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { usePlayerStore } from '@/playback/store';
import { playerPills, useEntries } from '@/registry/faces';
import { spacing } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { BottomBar } from './bottomBar';
import { usePlayerInsets } from './metrics';
import { screenState } from './screenState';
import { player, playerTvModern, pt } from './tokens';
import { TopBar } from './topBar';
import { Transport } from './transport';

/** All that comes up over the picture and hides again. `crowded`: something else stands in the middle. */
export function Controls({ crowded = false }: { crowded?: boolean }) {
  const { side, top } = usePlayerInsets();
  // A first guess, so that the pills have a place before the top bar reports. With the modern TV
  // look there is no top bar, and the pills stand at `top` instead.
  const [barHeight, setBarHeight] = useState(top + player.closeSize);
  const pills = useEntries(playerPills);
  const failed = usePlayerStore(({ status }) => status === 'error');
  const hasChannel = usePlayerStore(({ now }) => !!now?.live);
  // Settled as the controls come up: later the focus is where the user brought it.
  const [focusAt] = useState(() => {
    // Read once without subscribing. A prompt that holds the focus keeps it: null matches neither
    // bar nor transport.
    const { promptFocused, focusBarOnWake } = screenState();
    if (promptFocused) return null;
    return focusBarOnWake ? 'bar' : 'play';
  });
  // With a live channel, 'play' gives the focus to neither the transport nor the bottom bar.
  return (
    <>
      <Scrims />
      {!isTvModern && <TopBar onHeight={setBarHeight} />}
      {pills.map(({ id, component: Pill }) => (
        <Pill key={id} top={isTvModern ? top : barHeight + spacing.sm} left={side} />
      ))}
      {!failed && !crowded && <Transport takesFocus={focusAt === 'play' && !hasChannel} />}
      <BottomBar takesFocus={focusAt === 'bar'} />
    </>
  );
}

function Scrims() {
  const insets = useSafeAreaInsets();
  const { bottom } = usePlayerInsets();
  const tokens = isTvModern ? playerTvModern : player;
  // The card of a channel is higher than a seek bar.
  const more = usePlayerStore(({ now }) => !!now?.live) ? pt(110) : 0;
  // Top first, then bottom. Outside the modern TV look both grow with the insets; `more` is added
  // to the bottom one alone.
  const heights = isTvModern
    ? [u(playerTvModern.topScrimHeight), u(playerTvModern.bottomScrimHeight)]
    : [insets.top + pt(120), bottom + pt(180)];
  return (
    <View style={styles.fill}>
      <LinearGradient colors={tokens.topScrim} style={[styles.top, { height: heights[0] }]} />
      <LinearGradient
        colors={tokens.bottomScrim}
        style={[styles.bottom, { height: (heights[1] ?? 0) + more }]}
      />
    </View>
  );
}

/**
 * The scrims cover the whole picture, so `fill` has to let touches through.
 */
const styles = StyleSheet.create({
  fill: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0, pointerEvents: 'none' },
  top: { position: 'absolute', top: 0, left: 0, right: 0 },
  bottom: { position: 'absolute', bottom: 0, left: 0, right: 0 },
});
