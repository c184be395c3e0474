import { renderToImageAsync } from 'expo-font';
import { StyleSheet, Text, View } from 'react-native';
import { iconFonts, useIconFonts } from '@/platform/iconFonts';
import codes from './iconCodes.generated.json';
import { ANDROID_SYMBOLS, type IconName, isIconName } from './iconNames';

export { type IconName, isIconName } from './iconNames';

const glyphOf = (name: IconName) => String.fromCodePoint(codes[ANDROID_SYMBOLS[name]]);
const fontOf = (name: IconName, weight?: IconProps['weight']) =>
  name.includes('.fill') ? 'icons-filled' : weight ? 'icons-bold' : 'icons';

/** A symbol as a picture, for what the system draws itself. */
export async function iconPicture(name: IconName, size: number, color: string) {
  await iconFonts;
  return renderToImageAsync(glyphOf(name), { fontFamily: fontOf(name), size, lineHeight: size, color });
}

export type IconProps = {
  /** A name that the app doesn't know draws "circle". */
  name: string;
  size: number;
  color: string;
  weight?: 'semibold' | 'bold';
  /** Grows with the text beside it, where there is room for that. */
  grows?: boolean;
};

const MOST_GROWTH = 1.6;

/** The seconds of a skip whose symbol doesn't show them. */
const numberIn = (name: IconName): string | null =>
  /^(replay|forward_media)$/.test(ANDROID_SYMBOLS[name]) ? (/\d+$/.exec(name)?.[0] ?? null) : null;

/** A symbol. It never speaks for itself: the control around it has the label. */
export function Icon(props: IconProps) {
  const known = isIconName(props.name) ? props.name : 'circle';
  const number = numberIn(known);
  if (!number) return <Glyph {...props} known={known} />;
  const fontSize = props.size * 0.3;
  return (
    <View aria-hidden>
      <Glyph {...props} known={known} />
      <Text
        allowFontScaling={false}
        style={[
          styles.number,
          { fontSize, lineHeight: props.size, top: props.size * 0.04, color: props.color },
        ]}
      >
        {number}
      </Text>
    </View>
  );
}

function Glyph({ known, size, color, weight, grows = false }: IconProps & { known: IconName }) {
  // Until its font is there an icon keeps its room but stays unseen: the system would draw boxes.
  const ready = useIconFonts();
  return (
    <Text
      aria-hidden
      accessible={false}
      allowFontScaling={grows}
      maxFontSizeMultiplier={MOST_GROWTH}
      style={[
        styles.icon,
        !grows && { width: size, height: size },
        {
          fontFamily: fontOf(known, weight),
          fontSize: size,
          lineHeight: size,
          color: ready ? color : 'transparent',
        },
      ]}
    >
      {glyphOf(known)}
    </Text>
  );
}

const styles = StyleSheet.create({
  number: {
    position: 'absolute',
    left: 0,
    right: 0,
    textAlign: 'center',
    fontWeight: '800',
    letterSpacing: -0.5,
    includeFontPadding: false,
    userSelect: 'none',
  },
  icon: { includeFontPadding: false, textAlign: 'center', userSelect: 'none', flexShrink: 0 },
});
