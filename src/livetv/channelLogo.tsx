/*
 * Draws a channel's picture on a plate 1.4 times as wide as it is high, or up to two letters of
 * its name where there is no usable picture. The address that last failed to load stays in state,
 * and each render compares it with the current one to choose between picture and letters.
 */
import { Image } from 'expo-image';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { useTheme } from '@/theme/theme';
import { radius, type } from '@/theme/tokens';
import { isWebPicture } from '@/ui/imageRules';

/** Two letters that stand for a channel without a logo. */
export function initials(name: string): string {
  // ASCII punctuation turns into spaces first, so "(HD) Sport" gives the words "HD" and "Sport". A
  // name made up only of such signs leaves no word and ends as "#".
  const [first, second] = name
    .replace(/[!-/:-@[-`{-~]/g, ' ')
    .split(/\s+/)
    .filter(Boolean);
  if (!first) return '#';
  // Spreading splits by code point, so a character outside the basic plane isn't cut in half.
  // "World News" gives "WN", while the single word "Sport" gives "SP".
  const letters = second ? [first, second].map((word) => [...word][0]) : [...first].slice(0, 2);
  return letters.join('').toUpperCase();
}

type ChannelLogoProps = {
  uri?: string | null;
  name: string;
  /** The height of its plate. */
  size: number;
};

export function ChannelLogo({ uri, name, size }: ChannelLogoProps) {
  const { c } = useTheme();
  // Keeps the failed address, not a yes or no: when this component gets another `uri`, that one is
  // tried without any reset.
  const [failed, setFailed] = useState<string | null>(null);
  const isUsable = isWebPicture(uri) && uri !== failed;
  return (
    <View
      accessible={false}
      aria-hidden
      style={{
        width: size * 1.4,
        height: size,
        borderRadius: radius.sm,
        backgroundColor: c.surface2,
        alignItems: 'center',
        justifyContent: 'center',
        overflow: 'hidden',
      }}
    >
      {isUsable ? (
        <Image
          source={{ uri }}
          style={{ width: size * 1.3, height: size * 0.9 }}
          contentFit="contain"
          transition={isTV ? 0 : 120}
          recyclingKey={uri}
          cachePolicy="disk"
          onError={() => setFailed(uri)}
          accessible={false}
        />
      ) : (
        <Text
          numberOfLines={1}
          allowFontScaling={false}
          style={{
            ...type.headline,
            fontSize: Math.round(size * 0.34),
            lineHeight: size * 0.5,
            color: c.text2,
          }}
        >
          {initials(name)}
        </Text>
      )}
    </View>
  );
}
