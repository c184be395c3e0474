import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { Image, type ImageSource } from 'expo-image';
import { type ReactNode, useEffect, useState } from 'react';
import { PixelRatio, StyleSheet, Text, View } from 'react-native';
import type { AnimatedStyle } from 'react-native-reanimated';
import { type ImageServer, useImageServer } from '@/accounts/session';
import type { Size } from '@/theme/layout';
import { font, scaled, scriptStyle } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { dark, motion, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { isDarkLogo } from '@/ui/darkLogo';
import { buildImageUrl, imageSource } from '@/ui/imageRules';
import { billboardTitle } from './billboardFacts';

/** What each look of the billboard is made of. */
export type BillboardLayoutProps = {
  item: BaseItemDto;
  height: number;
  /** The picture, with a preview that may play over it. */
  art: ReactNode;
  artBox: Size;
  /** Of the text. */
  fade: AnimatedStyle<{ opacity: number }>;
};

const LOGO_BOX = isTvModern ? { width: u(600), height: u(200) } : { width: scaled(280), height: scaled(80) };

function logoUrl(item: BaseItemDto, server: ImageServer): string | null {
  const own = item.ImageTags?.Logo;
  const itemId = own ? item.Id : item.ParentLogoItemId;
  const tag = own ?? item.ParentLogoImageTag;
  const width = PixelRatio.getPixelSizeForLayoutSize(LOGO_BOX.width);
  return itemId && tag && !isDarkLogo(item, tag)
    ? buildImageUrl(server, { itemId, type: 'Logo', tag, width })
    : null;
}

/** The title as its makers drew it, else in plain letters. */
export function BillboardTitle({ item }: { item: BaseItemDto }) {
  const server = useImageServer();
  const [failed, setFailed] = useState<string | null>(null);
  const logo = server && logoUrl(item, server);
  const title = billboardTitle(item);
  if (!logo || logo === failed) return <TitleText title={title} />;
  return (
    <View accessible accessibilityRole="header" accessibilityLabel={title}>
      <Logo key={logo} source={imageSource(logo, server)} title={title} onError={() => setFailed(logo)} />
    </View>
  );
}

/** A logo that takes longer lets the plain title stand in. */
const LOGO_PATIENCE_MS = 500;

function Logo({ source, title, onError }: { source: ImageSource; title: string; onError(): void }) {
  const [state, setState] = useState<'new' | 'late' | 'loaded'>('new');
  useEffect(() => {
    const timer = setTimeout(() => setState((now) => (now === 'new' ? 'late' : now)), LOGO_PATIENCE_MS);
    return () => clearTimeout(timer);
  }, []);
  return (
    <View style={styles.logo}>
      {state === 'late' && <TitleText title={title} />}
      <Image
        source={source}
        style={StyleSheet.absoluteFill}
        contentFit="contain"
        contentPosition="bottom left"
        transition={motion.duration.fast}
        cachePolicy="memory-disk"
        priority="high"
        onLoad={() => setState('loaded')}
        onError={onError}
        accessible={false}
      />
    </View>
  );
}

const styles = StyleSheet.create({ logo: { ...LOGO_BOX, justifyContent: 'flex-end', overflow: 'visible' } });

const TitleText = isTvModern ? ModernTitleText : ClassicTitleText;

function ClassicTitleText({ title }: { title: string }) {
  const { c } = useTheme();
  const style = font(type.title1);
  return (
    <Text
      accessibilityRole="header"
      numberOfLines={2}
      style={[style, { color: c.text }, scriptStyle(title, style)]}
    >
      {title}
    </Text>
  );
}

function ModernTitleText({ title }: { title: string }) {
  const style = tvFont(tvm.type.hero);
  return (
    <Text
      accessibilityRole="header"
      numberOfLines={2}
      style={[style, { color: dark.text }, scriptStyle(title, style, true)]}
    >
      {title}
    </Text>
  );
}
