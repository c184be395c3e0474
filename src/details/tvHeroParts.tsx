import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { LinearGradient } from 'expo-linear-gradient';
import { type ReactNode, use, useRef } from 'react';
import { StyleSheet, View, type ViewProps } from 'react-native';
import { withAlpha } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { TvRowScroll } from '@/tvfocus/scroll';
import { ItemImage } from '@/ui/itemImage';
import type { HeroAction, HeroPrimary } from './heroLayout';

/** What the top of a TV page is made of. */
export type TvHeroProps = {
  item: BaseItemDto;
  eyebrow?: string | null;
  facts: readonly string[];
  primary: HeroPrimary | null;
  actions: readonly HeroAction[];
};

/** The top of a TV page, or what else needs the screen for itself: with the focus in it, the page scrolls to it. */
export function TvHeroFrame({ children, ...view }: ViewProps & { children: ReactNode }) {
  const page = use(TvRowScroll);
  const frame = useRef<View>(null);
  return (
    <View
      ref={frame}
      {...view}
      onFocus={() => {
        if (frame.current) page?.scrollTo(frame.current);
      }}
    >
      {children}
    </View>
  );
}

/** How much of the page's colour there is at which point of the way. */
type Stops = readonly (readonly [alpha: number, at: number])[];

/** A picture with the page's colour coming over it from the left and from below. */
export function TvHeroArt({
  item,
  width,
  height,
  align = 'left',
  side,
  bottom,
}: {
  item: BaseItemDto;
  width: number;
  height: number;
  align?: 'left' | 'right';
  side: { width: number; stops: Stops };
  bottom: { top: number; stops: Stops };
}) {
  const { c } = useTheme();
  const fade = (stops: Stops) => ({
    colors: stops.map(([alpha]) => withAlpha(c.bg, alpha)) as [string, string, ...string[]],
    locations: stops.map(([, at]) => at) as [number, number, ...number[]],
  });
  return (
    <View style={styles.layer}>
      <View style={[styles.art, { [align]: 0 }]}>
        <ItemImage
          item={item}
          variant="backdrop"
          width={width}
          aspectRatio={width / height}
          rounded={0}
          hideArtTitle
          hairline={false}
        />
      </View>
      <LinearGradient
        {...fade(side.stops)}
        start={{ x: 0, y: 0 }}
        end={{ x: 1, y: 0 }}
        style={[styles.fade, { top: 0, width: side.width, height }]}
      />
      <LinearGradient
        {...fade(bottom.stops)}
        style={[styles.fade, { top: bottom.top, width: '100%', height: Math.max(0, height - bottom.top) }]}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  layer: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
  art: { position: 'absolute', top: 0 },
  fade: { position: 'absolute', left: 0 },
});
