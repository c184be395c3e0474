import { StyleSheet, Text, View } from 'react-native';
import { font, scaled, scriptStyle } from '@/theme/text';
import { mediaColors, type } from '@/theme/tokens';
import { type GeneratedArt, initials } from './art';
import { gradient } from './gradient';
import { Icon } from './icon';

export type GeneratedArtViewProps = {
  art: GeneratedArt;
  width: number;
  height: number;
  circle?: boolean;
  showTitle?: boolean;
  showIcon?: boolean;
  /** The text whose initials a round picture shows. */
  name?: string | null;
};

/** The picture of something that has none. */
export function GeneratedArtView({
  art,
  width,
  height,
  circle,
  showTitle,
  showIcon,
  name,
}: GeneratedArtViewProps) {
  const { art: colors, icon, title } = art;
  const background = {
    width,
    height,
    backgroundColor: colors.from,
    ...gradient(colors.css),
  };
  if (circle) {
    const fontSize = Math.max(13, Math.min(type.title2.fontSize * 1.6, width * 0.3));
    return (
      <View style={[background, styles.centred]}>
        <Text
          numberOfLines={1}
          allowFontScaling={false}
          style={[styles.text, font(type.title2), { fontSize, lineHeight: fontSize * 1.25 }]}
        >
          {initials(name || title)}
        </Text>
      </View>
    );
  }
  const landscape = width / height > 1.2;
  const iconSize = Math.round(width * (landscape ? 0.18 : 0.34));
  return (
    <View style={background}>
      {showIcon && (
        <View style={[styles.icon, { top: height * 0.38 - iconSize / 2 }]}>
          <Icon name={icon} size={iconSize} color={mediaColors.artGlyph} />
        </View>
      )}
      {showTitle && width >= 56 && height >= 56 && (
        <Title text={title} large={width >= 112} lines={landscape ? 2 : 3} />
      )}
    </View>
  );
}

function Title({ text, large, lines }: { text: string; large: boolean; lines: number }) {
  const style = {
    ...font(type.headline),
    fontSize: scaled(large ? 15 : 13),
    lineHeight: scaled(large ? 19 : 17),
    letterSpacing: large ? -0.2 : -0.1,
  };
  return (
    <Text
      numberOfLines={lines}
      maxFontSizeMultiplier={1.2}
      style={[styles.title, styles.text, style, scriptStyle(text, style, true)]}
    >
      {text}
    </Text>
  );
}

const styles = StyleSheet.create({
  centred: { alignItems: 'center', justifyContent: 'center' },
  icon: { position: 'absolute', left: 0, right: 0, alignItems: 'center' },
  text: { color: mediaColors.artText },
  title: { position: 'absolute', left: scaled(10), right: scaled(10), bottom: scaled(10) },
});
