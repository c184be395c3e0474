import { StyleSheet, Text, View } from 'react-native';
import { factsLine } from '@/browse/tvFacts';
import { useLayout } from '@/theme/layout';
import { font, scaled, scriptStyle } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { radius, spacing, type } from '@/theme/tokens';
import { TvButtonRow } from '@/tvfocus/page';
import { ItemImage } from '@/ui/itemImage';
import { TvButton } from '@/ui/tvButtons';
import { Title } from './hero';
import { type HeroAction, type HeroKind, type HeroPrimary, sideArt } from './heroLayout';
import { useAwaitsOverview } from './page';
import { TvHeroArt, TvHeroFrame, type TvHeroProps } from './tvHeroParts';

/** All buttons of a classic TV page, in as many lines as they need. */
function Buttons({ primary, actions }: { primary: HeroPrimary | null; actions: readonly HeroAction[] }) {
  return (
    <TvButtonRow style={styles.buttons}>
      {primary && <TvButton {...primary} firstFocus />}
      {actions.map(({ key, label, icon, active, a11y, onPress }, at) => (
        <TvButton
          key={key ?? label}
          label={label}
          icon={icon}
          active={active}
          isState
          accessibilityLabel={a11y}
          firstFocus={!primary && at === 0}
          onPress={onPress}
        />
      ))}
    </TvButtonRow>
  );
}

/** The top of a film's, show's or episode's page in the classic TV look. */
export function TvHero({ item, eyebrow, facts, primary, actions }: TvHeroProps) {
  const text = useStyles(makeText);
  const { contentWidth, height: windowHeight, gutter } = useLayout();
  const awaitsOverview = useAwaitsOverview(item);
  // Leaves room for the seasons.
  const height = Math.round(windowHeight * 0.86);
  const rating = item.OfficialRating;
  const rest = facts.filter((fact) => fact !== rating);
  return (
    <TvHeroFrame style={{ height }}>
      <TvHeroArt
        item={item}
        width={contentWidth}
        height={height}
        align="right"
        side={{ width: Math.round(contentWidth * 0.75), stops: SIDE }}
        bottom={{ top: Math.round(height * 0.5), stops: BOTTOM }}
      />
      <View
        style={[
          styles.text,
          { left: gutter, width: contentWidth - 2 * gutter, bottom: Math.round(windowHeight * 0.1) },
        ]}
      >
        {!!eyebrow && (
          <Text numberOfLines={1} style={[text.eyebrow, scriptStyle(eyebrow, text.eyebrow, true)]}>
            {eyebrow}
          </Text>
        )}
        <Title item={item} big />
        {(!!rating || rest.length > 0) && (
          <View style={styles.facts}>
            {!!rating && <Text style={text.rating}>{rating}</Text>}
            {rest.length > 0 && (
              <Text numberOfLines={1} style={[text.facts, styles.shrinks]}>
                {factsLine(rest)}
              </Text>
            )}
          </View>
        )}
        {(!!item.Overview || awaitsOverview) && (
          <Text
            numberOfLines={3}
            style={[
              text.body,
              scriptStyle(item.Overview, text.body, true),
              { maxWidth: Math.round(contentWidth * 0.5) },
              awaitsOverview && { height: 3 * scaled(type.subheadline.lineHeight) },
            ]}
          >
            {item.Overview}
          </Text>
        )}
        <Buttons primary={primary} actions={actions} />
      </View>
    </TvHeroFrame>
  );
}

const SIDE = [
  [1, 0],
  [0.88, 0.4],
  [0.35, 0.73],
  [0, 1],
] as const;
const BOTTOM = [
  [0, 0],
  [0.7, 0.56],
  [1, 1],
] as const;

/** The top of an album's, artist's, person's or playlist's page in the classic TV look. */
export function TvArtRow({
  item,
  kind,
  eyebrow,
  subtitle,
  facts,
  primary,
  actions,
}: TvHeroProps & { kind: HeroKind; subtitle?: string | null }) {
  const text = useStyles(makeText);
  const { height, gutter, safe } = useLayout();
  const name = item.Name ?? '';
  return (
    <TvHeroFrame
      style={[styles.artRow, { gap: gutter, paddingHorizontal: gutter, paddingTop: safe.y + spacing.xl }]}
    >
      <ItemImage
        item={item}
        {...sideArt(kind, Math.round(height * 0.42))}
        rounded={radius.lg}
        circle={kind === 'circle'}
      />
      <View style={styles.artText}>
        {!!eyebrow && (
          <Text numberOfLines={1} style={[text.eyebrow, scriptStyle(eyebrow, text.eyebrow, true)]}>
            {eyebrow}
          </Text>
        )}
        <Text
          accessibilityRole="header"
          numberOfLines={2}
          style={[text.name, scriptStyle(name, text.name, true)]}
        >
          {name}
        </Text>
        {!!subtitle && (
          <Text numberOfLines={1} style={[text.subtitle, scriptStyle(subtitle, text.subtitle, true)]}>
            {subtitle}
          </Text>
        )}
        {facts.length > 0 && (
          <Text numberOfLines={1} style={text.facts}>
            {factsLine(facts)}
          </Text>
        )}
        {!!item.Overview && (
          <Text numberOfLines={2} style={[text.body, scriptStyle(item.Overview, text.body, true)]}>
            {item.Overview}
          </Text>
        )}
        <Buttons primary={primary} actions={actions} />
      </View>
    </TvHeroFrame>
  );
}

const styles = StyleSheet.create({
  text: { position: 'absolute', gap: spacing.md },
  facts: { flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  shrinks: { flexShrink: 1 },
  buttons: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: scaled(spacing.md),
    marginTop: spacing.sm,
  },
  artRow: { flexDirection: 'row', alignItems: 'flex-end' },
  artText: { flex: 1, gap: spacing.sm },
});

const makeText = createStyles(({ c }) => ({
  eyebrow: { ...font(type.headline), color: c.text2 },
  name: { ...font(type.display), color: c.text },
  subtitle: { ...font(type.title3), fontWeight: '400', color: c.text2 },
  rating: {
    ...font(type.caption1),
    color: c.text,
    borderWidth: 1,
    borderColor: c.text2,
    borderRadius: 4,
    paddingHorizontal: 4,
  },
  facts: { ...font(type.subheadline, { tabular: true }), color: c.text },
  body: { ...font(type.subheadline), color: c.text },
}));
