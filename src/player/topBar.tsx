import { StyleSheet, Text, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { font } from '@/theme/text';
import { iconSize, radius, spacing, type } from '@/theme/tokens';
import { Glass } from '@/ui/glass';
import { Icon } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';
import { closePlayer } from './leaving';
import { usePlayerInsets } from './metrics';
import { type PlayerOption, usePlayerOptions } from './options';
import { RoundButton } from './roundButton';
import { noteButtonFocus } from './screenState';
import { useTitleTexts } from './title';
import { c, player, pt } from './tokens';

const noteFocus = noteButtonFocus('top');

/** Close, the title and the options, on phones, tablets and in the classic TV look. */
export function TopBar({ onHeight }: { onHeight: (height: number) => void }) {
  const { side, top, narrow } = usePlayerInsets();
  const options = usePlayerOptions();
  return (
    <View
      onLayout={({ nativeEvent }) => onHeight(Math.round(nativeEvent.layout.height))}
      style={[styles.bar, { paddingTop: top, paddingHorizontal: side }]}
    >
      <View style={styles.line}>
        <RoundButton
          icon="xmark"
          label="Close player"
          size={player.closeSize}
          glyph={pt(iconSize.sm)}
          onPress={closePlayer}
          onFocusChange={noteFocus}
        />
        {narrow ? <View style={styles.room} /> : <TitleBlock />}
        {options.length > 0 && (
          <Glass style={styles.pill}>
            {options.map((option) => (
              <PillButton key={option.label} {...option} />
            ))}
          </Glass>
        )}
      </View>
      {narrow && <TitleBlock />}
    </View>
  );
}

function TitleBlock() {
  const { title, line, stream } = useTitleTexts();
  return (
    <View style={styles.title}>
      <Text numberOfLines={1} style={styles.name}>
        {title}
      </Text>
      {!!line && (
        <Text numberOfLines={1} style={styles.subtitle}>
          {line}
        </Text>
      )}
      {!!stream && (
        <Text numberOfLines={1} accessibilityLabel={`Playing at ${stream}`} style={styles.stream}>
          {stream}
        </Text>
      )}
    </View>
  );
}

function PillButton({ icon, label, onPress }: PlayerOption) {
  return (
    <Touchable
      radius={radius.pill}
      accessibilityRole="button"
      accessibilityLabel={label}
      onFocus={() => noteFocus(true)}
      onBlur={() => noteFocus(false)}
      onPress={onPress}
      style={({ pressed, hovered, focused }) => [
        styles.pillButton,
        (pressed || hovered) && styles.lit,
        focused && isTV && styles.focused,
      ]}
    >
      <Icon name={icon} size={pt(iconSize.md)} color={c.textOnMedia} />
    </Touchable>
  );
}

const styles = StyleSheet.create({
  bar: { gap: spacing.sm, pointerEvents: 'box-none' },
  line: { flexDirection: 'row', alignItems: 'center', gap: pt(spacing.md), pointerEvents: 'box-none' },
  room: { flex: 1, pointerEvents: 'none' },
  title: { flexGrow: 1, flexShrink: 1, pointerEvents: 'none' },
  name: { ...font(type.headline), color: c.textOnMedia },
  subtitle: { ...font(type.footnote), color: player.titleLine },
  stream: { ...font(type.caption1, { tabular: true }), color: player.streamLine },
  pill: { flexDirection: 'row', borderRadius: radius.pill, paddingHorizontal: spacing.xs },
  pillButton: {
    width: player.pillButton,
    height: player.pillButton,
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
  },
  lit: { backgroundColor: player.pillPressed },
  focused: { backgroundColor: player.pillFocused },
});
