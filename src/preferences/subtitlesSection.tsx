import { LinearGradient } from 'expo-linear-gradient';
import { StyleSheet, View } from 'react-native';
import { SubtitleLines } from '@/player/subtitleOverlay';
import { player } from '@/player/tokens';
import { useLayoutSize } from '@/theme/layout';
import { scaled, TYPE_SCALE } from '@/theme/text';
import { spacing } from '@/theme/tokens';
import { ChoiceRow } from '@/ui/settingsChoices';
import { Group } from '@/ui/settingsRows';
import {
  SUBTITLE_BACKGROUND_OPTIONS,
  SUBTITLE_COLOR_OPTIONS,
  SUBTITLE_POSITION_OPTIONS,
  SUBTITLE_SIZE_OPTIONS,
  subtitleBottom,
  useSubtitleAppearance,
  useSubtitleSettings,
} from '@/video/subtitleAppearance';

const SAMPLE = ['This is how subtitles look.'];
const HEIGHT = scaled(132);
const BASE = scaled(14);

/** A line as the player draws it. */
function Preview() {
  const appearance = useSubtitleAppearance();
  const { fontScale } = useLayoutSize();
  const height = HEIGHT * Math.max(1, fontScale);
  return (
    <View accessible accessibilityLabel="Subtitle preview" style={[styles.preview, { height }]}>
      <LinearGradient colors={player.subtitlePreview} style={StyleSheet.absoluteFill} />
      <View style={[styles.line, { bottom: subtitleBottom(appearance, BASE, height) }]}>
        <SubtitleLines lines={SAMPLE} appearance={appearance} typeScale={TYPE_SCALE} />
      </View>
    </View>
  );
}

export function SubtitlesSection() {
  const { size, color, background, position } = useSubtitleAppearance();
  const update = useSubtitleSettings((settings) => settings.update);
  return (
    <Group
      title="Subtitles"
      footer="Subtitles inside a Live TV stream or an IPTV film use the caption settings of this device, not these settings."
    >
      <Preview />
      <ChoiceRow
        icon="textformat.size"
        label="Text size"
        options={SUBTITLE_SIZE_OPTIONS}
        selected={size}
        onSelect={(picked) => update({ size: picked })}
      />
      <ChoiceRow
        icon="paintpalette"
        label="Text colour"
        options={SUBTITLE_COLOR_OPTIONS}
        selected={color}
        onSelect={(picked) => update({ color: picked })}
      />
      <ChoiceRow
        icon="captions.bubble"
        label="Background"
        options={SUBTITLE_BACKGROUND_OPTIONS}
        selected={background}
        onSelect={(picked) => update({ background: picked })}
      />
      <ChoiceRow
        icon="arrow.up"
        label="Position"
        options={SUBTITLE_POSITION_OPTIONS}
        selected={position}
        onSelect={(picked) => update({ position: picked })}
        last
      />
    </Group>
  );
}

const styles = StyleSheet.create({
  preview: { overflow: 'hidden' },
  line: { position: 'absolute', left: spacing.lg, right: spacing.lg, alignItems: 'center' },
});
