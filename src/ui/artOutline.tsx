import { StyleSheet, View } from 'react-native';
import { useTheme } from '@/theme/theme';
import { mediaColors } from '@/theme/tokens';

/** A hairline around a picture, which sets a light one off from a light page. */
export function ArtOutline({ radius }: { radius: number }) {
  const { scheme } = useTheme();
  const borderColor = scheme === 'light' ? mediaColors.tileHairlineLight : mediaColors.tileHairlineDark;
  return <View style={[styles.outline, { borderRadius: radius, borderColor }]} />;
}

const styles = StyleSheet.create({
  outline: { ...StyleSheet.absoluteFill, borderWidth: 0.5, pointerEvents: 'none' },
});
