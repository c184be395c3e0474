import { StyleSheet, View } from 'react-native';
import { audioSession } from '@/audio/session';
import { useAudioStore } from '@/audio/store';
import { useShowsPause } from '@/playback/groupGates';
import { usePlayerStore } from '@/playback/store';
import { RoundButton } from '@/player/roundButton';
import { iconSize, spacing } from '@/theme/tokens';

/** Play and what stands around it. `low`: on a phone that lies on its side. */
export function Transport({ low }: { low: boolean }) {
  const longForm = useAudioStore((state) => state.longForm);
  const Buttons = longForm ? BookButtons : SongButtons;
  return (
    <View style={[styles.row, !low && styles.high, !longForm && styles.songs]}>
      <Buttons low={low} />
    </View>
  );
}

function PlayButton({ low }: { low: boolean }) {
  const showsPause = useShowsPause();
  return (
    <RoundButton
      icon={showsPause ? 'pause.fill' : 'play.fill'}
      label={showsPause ? 'Pause' : 'Play'}
      size={low ? 64 : 80}
      glyph={low ? 42 : 52}
      glass={false}
      haptic
      onPress={() => audioSession().togglePlay()}
    />
  );
}

function SongButtons({ low }: { low: boolean }) {
  const look = { size: low ? 56 : 64, glyph: iconSize.xl + (low ? -4 : 2), glass: false };
  return (
    <>
      <RoundButton
        {...look}
        icon="backward.fill"
        label="Previous"
        onPress={() => audioSession().previous()}
      />
      <PlayButton low={low} />
      <RoundButton {...look} icon="forward.fill" label="Next" onPress={() => audioSession().next()} />
    </>
  );
}

function BookButtons({ low }: { low: boolean }) {
  const hasChapters = usePlayerStore(({ now }) => !!now?.chapters.length);
  const step = { size: 48, glyph: iconSize.lg - 4, glass: false };
  const skip = { size: 56, glyph: iconSize.xl, glass: false };
  return (
    <>
      <RoundButton
        {...step}
        icon="backward.end.fill"
        label={hasChapters ? 'Previous chapter' : 'Previous'}
        onPress={() => audioSession().chapterStep(-1)}
      />
      <RoundButton
        {...skip}
        icon="gobackward.15"
        label="Back 15 seconds"
        onPress={() => audioSession().skip(-15)}
      />
      <PlayButton low={low} />
      <RoundButton
        {...skip}
        icon="goforward.30"
        label="Forward 30 seconds"
        onPress={() => audioSession().skip(30)}
      />
      <RoundButton
        {...step}
        icon="forward.end.fill"
        label={hasChapters ? 'Next chapter' : 'Next'}
        onPress={() => audioSession().chapterStep(1)}
      />
    </>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  high: { paddingVertical: spacing.sm },
  songs: { paddingHorizontal: spacing.xl },
});
