import { StyleSheet, View } from 'react-native';
import { LARGE_TEXT, useLayout } from '@/theme/layout';
import { createStyles, useStyles } from '@/theme/theme';
import { sizes, spacing } from '@/theme/tokens';
import { Button } from '@/ui/button';
import type { PlayControl } from './page';

/** The buttons that play the item on a phone or tablet. */
export function PlayBlock({ play, onShuffle }: { play: PlayControl; onShuffle?: () => void }) {
  const { fontScale } = useLayout();
  if (!onShuffle)
    return (
      <View>
        <Button title={play.label} icon={play.icon} disabled={play.disabled} onPress={play.onPress} />
        {play.progress !== null && <ResumeBar progress={play.progress} word={play.progressWord} />}
      </View>
    );
  // "Play for everyone" needs more than half, and on a small phone all of it.
  const side = fontScale < LARGE_TEXT && (play.plainLabel === 'Play' ? styles.half : styles.asWide);
  return (
    <View style={[styles.pair, !side && styles.stack]}>
      <Button
        title={play.plainLabel}
        icon={play.icon}
        variant="tonalAccent"
        disabled={play.disabled}
        onPress={play.onPress}
        containerStyle={side}
      />
      <Button
        title="Shuffle"
        icon="shuffle"
        variant="tonalAccent"
        disabled={play.disabled}
        onPress={onShuffle}
        containerStyle={side}
      />
    </View>
  );
}

/** How much was seen, as a line under the play button. */
function ResumeBar({ progress, word }: { progress: number; word: PlayControl['progressWord'] }) {
  const bar = useStyles(makeStyles);
  const percent = Math.round(progress * 100);
  return (
    <View accessible accessibilityLabel={`${percent} percent ${word}`} style={bar.track}>
      <View style={[bar.fill, { width: `${percent}%` }]} />
    </View>
  );
}

const styles = StyleSheet.create({
  pair: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.md, marginTop: spacing.sm },
  stack: { flexDirection: 'column', flexWrap: 'nowrap' },
  half: { flex: 1 },
  asWide: { flexGrow: 1 },
});

const makeStyles = createStyles(({ c }) => ({
  track: {
    height: sizes.resumeBar,
    marginTop: spacing.md,
    marginHorizontal: spacing.xxxl,
    borderRadius: 2,
    backgroundColor: c.surface3,
    overflow: 'hidden',
  },
  fill: { height: '100%', backgroundColor: c.accent },
}));
