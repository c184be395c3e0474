import { useState } from 'react';
import { View } from 'react-native';
import Animated, { FadeIn, FadeOut } from 'react-native-reanimated';
import type { LivePlayRequest } from '@/iptv/playRequests';
import { usePlayerStore } from '@/playback/store';
import { isTV } from '@/theme/flags';
import { motion, spacing } from '@/theme/tokens';
import { isTvModern } from '@/theme/tvLook';
import { TvFocusGuide } from '@/tvfocus/page';
import { Touchable } from '@/ui/touchable';
import { selectLive, shownChannel, useLiveList } from './live';
import { LiveChannelCard } from './liveCard';
import { usePlayerInsets } from './metrics';
import { holdCard, noteCardFocus, usePlayerScreen } from './screenState';

const CARD_MAX_WIDTH = 560;

/** Among the controls, in the place of a seek bar. On a TV the focus begins here, and up and down change the channel. */
export function LiveBar({ live }: { live: LivePlayRequest }) {
  const zap = usePlayerScreen((state) => state.zap);
  const [focused, setFocused] = useState(false);
  const failed = usePlayerStore(({ status }) => status === 'error');
  const { low } = usePlayerInsets();
  const shown = shownChannel(live, zap);
  // In a low window the failure needs its place.
  if (!shown || (failed && low)) return null;
  const { channel, isPlaying, tag } = shown;
  if (!isTV)
    return (
      <View
        style={{ width: '100%', maxWidth: CARD_MAX_WIDTH, alignSelf: 'center', marginBottom: spacing.sm }}
      >
        <LiveChannelCard channel={channel} source={live.source} live />
      </View>
    );
  const focusChanged = (isFocused: boolean) => {
    setFocused(isFocused);
    noteCardFocus(isFocused);
  };
  return (
    <TvFocusGuide trapVertical>
      <Touchable
        ref={holdCard}
        ring={false}
        // What to do about a failure comes first.
        hasTVPreferredFocus={!failed}
        accessibilityRole="button"
        accessibilityHint="Up and Down change the channel. Select opens the channel list."
        onFocus={() => focusChanged(true)}
        onBlur={() => focusChanged(false)}
        onPress={() => selectLive(live)}
      >
        <LiveChannelCard
          channel={channel}
          source={live.source}
          live={isPlaying}
          tag={tag}
          focused={focused}
        />
      </Touchable>
    </TvFocusGuide>
  );
}

/** Over the picture of a TV while no controls show: the channel that was tuned, until it is seen, or is about to be. */
export function ZapBanner() {
  const live = useLiveList();
  const zap = usePlayerScreen((state) => state.zap);
  const isTuning = usePlayerStore(({ status }) => status === 'loading');
  const { side, bottom } = usePlayerInsets();
  const shown = live && (isTuning || zap.phase !== 'idle') ? shownChannel(live, zap) : null;
  if (!live || !shown) return null;
  return (
    <Animated.View
      entering={isTvModern ? undefined : FadeIn.duration(motion.duration.fast)}
      exiting={isTvModern ? undefined : FadeOut.duration(motion.duration.slow)}
      style={{ position: 'absolute', left: side, right: side, bottom, pointerEvents: 'none' }}
    >
      <LiveChannelCard channel={shown.channel} source={live.source} live={shown.isPlaying} tag={shown.tag} />
    </Animated.View>
  );
}
