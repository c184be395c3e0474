import { StyleSheet, Text, View } from 'react-native';
import { useImageServer } from '@/accounts/session';
import { isLive, usePlayerStore } from '@/playback/store';
import { isTV } from '@/theme/flags';
import { spacing } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { joined } from '@/ui/format';
import { LiveBar } from './liveParts';
import { usePlayerInsets } from './metrics';
import { usePlayerOptions } from './options';
import { barFocusChanged, selectBar } from './remoteKeys';
import { PlayerAction } from './roundButton';
import { holdBar, noteButtonFocus, seekTo, setScrubbing, usePlayerScreen } from './screenState';
import { PlayerScrubber } from './scrubber';
import { TimeLabels } from './timeLine';
import { useTitleTexts } from './title';
import { c, playerTvModern } from './tokens';

/** The seek bar with its times, or the channel that plays. `takesFocus`: the remote's focus begins on the seek bar. */
export function BottomBar({ takesFocus }: { takesFocus: boolean }) {
  const { side, bottom } = usePlayerInsets();
  const now = usePlayerStore((state) => state.now);
  return (
    <View style={[styles.bar, { left: side, right: side, bottom }]}>
      {isTvModern && <TvTitleRow />}
      {now && !isLive(now) && <SeekBar gutter={side} takesFocus={takesFocus} />}
      {now?.live ? <LiveBar live={now.live} /> : now && <TimeLabels />}
    </View>
  );
}

function SeekBar({ gutter, takesFocus }: { gutter: number; takesFocus: boolean }) {
  const now = usePlayerStore((state) => state.now);
  const playing = usePlayerStore((state) => state.playing);
  const tvTarget = usePlayerScreen((state) => state.tvTarget);
  const server = useImageServer();
  return (
    <PlayerScrubber
      playing={playing}
      chapters={now?.chapters ?? []}
      trickplay={now?.trickplay ?? null}
      server={server}
      itemId={now?.item.Id ?? ''}
      mediaSourceId={now?.plan.mediaSourceId}
      // A TV may cut off its edges: there the preview keeps to the ends of the bar.
      gutter={isTV ? spacing.sm : gutter}
      onSeek={seekTo}
      onScrubbing={setScrubbing}
      tvTarget={tvTarget}
      onTvFocus={barFocusChanged}
      onTvSelect={selectBar}
      tvRef={holdBar}
      tvPreferredFocus={takesFocus}
    />
  );
}

const noteFocus = noteButtonFocus('top');

/** The modern TV look has its title and options right above the seek bar. */
function TvTitleRow() {
  const { title, line, stream } = useTitleTexts();
  const options = usePlayerOptions();
  const scrubbing = usePlayerScreen((state) => state.scrubbing);
  const meta = joined(line, stream);
  return (
    <View style={[styles.row, scrubbing && styles.unseen]}>
      <View style={styles.texts}>
        <Text numberOfLines={1} style={styles.title}>
          {title}
        </Text>
        {!!meta && (
          <Text numberOfLines={1} style={styles.meta}>
            {meta}
          </Text>
        )}
      </View>
      <View style={styles.options}>
        {options.map(({ icon, label, short = label, onPress }) => (
          <PlayerAction
            key={label}
            icon={icon}
            label={short}
            accessibilityLabel={label}
            onFocusChange={noteFocus}
            onPress={onPress}
          />
        ))}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { position: 'absolute', pointerEvents: 'box-none' },
  row: {
    flexDirection: 'row',
    alignItems: 'flex-end',
    gap: u(32),
    marginBottom: u(playerTvModern.rowGap),
  },
  /** The preview of the seek bar takes its place. */
  unseen: { opacity: 0 },
  texts: { flex: 1 },
  title: { ...tvFont(tvm.type.playerTitle), color: c.textOnMedia },
  meta: { ...tvFont(tvm.type.meta, { tabular: true }), color: tvm.color.onArt },
  options: { flexDirection: 'row', gap: u(tvm.size.actionGap) },
});
