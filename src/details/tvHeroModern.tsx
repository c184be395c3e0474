import type { ComponentProps } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { TvFacts } from '@/browse/tvFacts';
import { useLayout } from '@/theme/layout';
import { scriptStyle } from '@/theme/text';
import { dark } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { TV_RAIL_INSET, useTvFullBleed } from '@/tvfocus/page';
import { ItemImage } from '@/ui/itemImage';
import { Title } from './hero';
import { type HeroKind, sideArt } from './heroLayout';
import { useAwaitsOverview } from './page';
import { TvActionRow } from './tvActionRow';
import { TvHeroArt, TvHeroFrame, type TvHeroProps } from './tvHeroParts';

const { color, size, type } = tvm;

type ModernHeroProps = TvHeroProps & Pick<ComponentProps<typeof TvActionRow>, 'hasMenu' | 'onMore'>;

function Eyebrow({ text }: { text?: string | null }) {
  return (
    !!text && (
      <Text numberOfLines={1} style={[styles.eyebrow, scriptStyle(text, styles.eyebrow, true)]}>
        {text}
      </Text>
    )
  );
}

/** The top of a film's, show's or episode's page: its picture fills the screen, also under the menu's rail. */
export function TvMediaHero({ item, eyebrow, facts, ...buttons }: ModernHeroProps) {
  useTvFullBleed();
  const { width, height: windowHeight, gutter, sectionGap } = useLayout();
  const awaitsOverview = useAwaitsOverview(item);
  const height = windowHeight - u(258);
  return (
    <TvHeroFrame style={{ height, marginBottom: -Math.max(0, sectionGap - u(size.rowTitleGap)) }}>
      <TvHeroArt
        item={item}
        width={width}
        height={height}
        side={{ width: Math.min(width, u(1306)), stops: SIDE }}
        bottom={{ top: u(432), stops: BOTTOM }}
      />
      <View style={[styles.media, { left: TV_RAIL_INSET + gutter, right: gutter }]}>
        <View style={styles.mediaText}>
          <Eyebrow text={eyebrow} />
          <Title item={item} big modern />
          <TvFacts facts={facts} rating={item.OfficialRating} style={styles.onArt} />
          {(!!item.Overview || awaitsOverview) && (
            <Text
              numberOfLines={3}
              style={[
                styles.body,
                scriptStyle(item.Overview, styles.body, true),
                styles.onArt,
                awaitsOverview && { height: 3 * u(type.body.lineHeight) },
              ]}
            >
              {item.Overview}
            </Text>
          )}
        </View>
        <TvActionRow {...buttons} />
      </View>
    </TvHeroFrame>
  );
}

const SIDE = [
  [0.94, 0],
  [0.7, 0.45],
  [0, 1],
] as const;
const BOTTOM = [
  [0, 0],
  [0.85, 0.7],
  [1, 1],
] as const;

/** The top of an album's, artist's, person's or playlist's page: the art beside the text. */
export function TvArtHero({
  item,
  kind,
  eyebrow,
  subtitle,
  facts,
  ...buttons
}: ModernHeroProps & { kind: HeroKind; subtitle?: string | null }) {
  const { gutter, safe } = useLayout();
  const name = item.Name ?? '';
  return (
    <TvHeroFrame style={[styles.art, { gap: gutter, paddingHorizontal: gutter, paddingTop: safe.y + u(32) }]}>
      <ItemImage
        item={item}
        {...sideArt(kind, u(420))}
        rounded={u(size.tileRadius)}
        circle={kind === 'circle'}
      />
      <View style={styles.artText}>
        <Eyebrow text={eyebrow} />
        <Text
          accessibilityRole="header"
          numberOfLines={2}
          style={[styles.name, scriptStyle(name, styles.name, true)]}
        >
          {name}
        </Text>
        {!!subtitle && (
          <Text numberOfLines={1} style={[styles.subtitle, scriptStyle(subtitle, styles.subtitle, true)]}>
            {subtitle}
          </Text>
        )}
        <TvFacts facts={facts} rating={item.OfficialRating} style={styles.quiet} />
        {!!item.Overview && (
          <Text
            numberOfLines={2}
            style={[styles.body, scriptStyle(item.Overview, styles.body, true), styles.quiet]}
          >
            {item.Overview}
          </Text>
        )}
        <View style={styles.artActions}>
          <TvActionRow {...buttons} />
        </View>
      </View>
    </TvHeroFrame>
  );
}

const LINE_GAP = u(14);
const ACTIONS_GAP = u(32);

const styles = StyleSheet.create({
  onArt: { color: color.onArt },
  quiet: { color: dark.text2 },
  eyebrow: { ...tvFont(type.eyebrow), textTransform: 'uppercase', color: color.onArt },
  body: tvFont(type.body),
  media: { position: 'absolute', bottom: u(42), gap: ACTIONS_GAP },
  mediaText: { maxWidth: u(860), gap: LINE_GAP },
  art: { flexDirection: 'row', alignItems: 'flex-end', paddingBottom: u(24) },
  artText: { flex: 1, minWidth: 0, gap: LINE_GAP },
  artActions: { marginTop: ACTIONS_GAP - LINE_GAP },
  name: { ...tvFont(type.pageTitle), color: dark.text },
  subtitle: { ...tvFont(type.rowTitle), fontWeight: '500', color: dark.text2 },
});
