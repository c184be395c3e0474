import { FontDisplay, loadAsync, renderToImageAsync } from 'expo-font';
import { StyleSheet, Text } from 'react-native';
import { create } from 'zustand';
import outlined from '../../assets/icons.ttf';
import bold from '../../assets/icons-bold.ttf';
import filled from '../../assets/icons-filled.ttf';
import codes from './iconCodes.generated.json';
import { ANDROID_SYMBOLS, type IconName, isIconName } from './iconNames';

export { ANDROID_SYMBOLS, type IconName, isIconName } from './iconNames';

/** Until the fonts are there an icon keeps its room but stays unseen: the system would draw boxes. */
const useFontsReady = create(() => false);

const source = (uri: number) => ({ uri, display: FontDisplay.BLOCK });
const fontsLoaded = loadAsync({
  icons: source(outlined),
  'icons-bold': source(bold),
  'icons-filled': source(filled),
})
  // A font that is only late still comes: the icons must not stay hidden for it.
  .catch(() => {})
  .then(() => useFontsReady.setState(true, true));

const glyphOf = (name: IconName) => String.fromCodePoint(codes[ANDROID_SYMBOLS[name]]);
const fontOf = (name: IconName, weight?: IconProps['weight']) =>
  name.includes('.fill') ? 'icons-filled' : weight ? 'icons-bold' : 'icons';

/** A symbol as a picture, for what the system draws itself. */
export async function iconPicture(name: IconName, size: number, color: string) {
  await fontsLoaded;
  return renderToImageAsync(glyphOf(name), { fontFamily: fontOf(name), size, lineHeight: size, color });
}

export type IconProps = {
  /** A name that the app doesn't know draws "circle". */
  name: string;
  size: number;
  color: string;
  weight?: 'semibold' | 'bold';
};

/** A symbol. It never speaks for itself: the control around it has the label. */
export function Icon({ name, size, color, weight }: IconProps) {
  const ready = useFontsReady();
  const known = isIconName(name) ? name : 'circle';
  return (
    <Text
      aria-hidden
      accessible={false}
      allowFontScaling={false}
      style={[
        styles.icon,
        {
          fontFamily: fontOf(known, weight),
          fontSize: size,
          lineHeight: size,
          width: size,
          height: size,
          color: ready ? color : 'transparent',
        },
      ]}
    >
      {glyphOf(known)}
    </Text>
  );
}

const styles = StyleSheet.create({
  icon: { includeFontPadding: false, textAlign: 'center', userSelect: 'none', flexShrink: 0 },
});
