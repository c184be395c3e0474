import { LinearGradient } from 'expo-linear-gradient';
import { Stack } from 'expo-router';
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { PlainArt, type PlainKind } from '@/browse/plainArt';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { fadeTo, font, scaled, scriptStyle } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { radius, sizes, spacing, type } from '@/theme/tokens';
import { TvScrollView } from '@/tvfocus/scroll';
import { Overview } from './overview';
import { type PlainAction, PlainActions, PlainPlay, type PlainPrimary } from './plainButtons';
import { type PlainShape, plainLayout, SHAPE_ASPECT } from './plainLayout';

export type PlainDetailProps = {
  kind: PlainKind;
  id: string;
  title: string;
  /** A line above the title. */
  eyebrow?: string;
  poster?: string | null;
  backdrop?: string | null;
  /** Of the main picture. */
  shape?: PlainShape;
  /** Short facts, shown in one line. */
  lines: readonly string[];
  overview?: string;
  credits?: readonly string[];
  primary?: PlainPrimary | null;
  actions: readonly PlainAction[];
  /** Tells how far loading has come, or what failed. */
  status?: ReactNode;
};

/** The page of something that is not the server's: a provider's film or show, an extension's entry. */
export function PlainDetail({ children, ...header }: PlainDetailProps & { children?: ReactNode }) {
  const { c } = useTheme();
  const { pageWidth } = plainLayout(useLayout(), header);
  return (
    <>
      <Stack.Screen options={{ title: '' }} />
      <TvScrollView
        style={[styles.fill, { backgroundColor: c.bg }]}
        contentContainerStyle={{ paddingBottom: 2 * spacing.huge }}
      >
        <PlainDetailHeader {...header} />
        <View style={[styles.centred, { width: pageWidth }]}>{children}</View>
      </TvScrollView>
    </>
  );
}

/** The top of such a page, for those that scroll a list of their own beneath it. */
export function PlainDetailHeader(props: PlainDetailProps) {
  const { kind, id, title, primary, actions } = props;
  const theme = useTheme();
  const layout = useLayout();
  const { gutter, contentWidth } = layout;
  const place = plainLayout(layout, props);
  const art = (
    <View style={[theme.shadow('raised'), styles.art]}>
      <PlainArt
        uri={place.picture}
        name={title}
        id={id}
        kind={kind}
        width={place.artWidth}
        aspectRatio={SHAPE_ASPECT[props.shape ?? 'poster']}
      />
    </View>
  );
  const buttons = (
    <>
      {primary && <PlainPlay {...primary} />}
      <PlainActions
        actions={actions}
        firstFocus={!primary}
        inset={place.wide ? spacing.sm : gutter}
        centered={!place.wide}
      />
    </>
  );
  return (
    <View>
      {place.hero && (
        <View style={[styles.hero, { height: place.heroHeight }]}>
          <PlainArt
            uri={place.hero}
            name={title}
            id={id}
            kind={kind}
            width={contentWidth}
            aspectRatio={contentWidth / place.heroHeight}
            rounded={0}
            showTitle={false}
          />
          <LinearGradient colors={fadeTo(theme.c)} locations={[0, 0.45, 1]} style={StyleSheet.absoluteFill} />
        </View>
      )}
      {place.wide ? (
        <View
          style={[
            styles.columns,
            { width: place.pageWidth, paddingHorizontal: gutter, marginTop: place.marginTop },
          ]}
        >
          <View style={[styles.artColumn, { width: place.columnWidth }]}>
            {art}
            <View style={[styles.buttons, { width: place.buttonsWidth }]}>{buttons}</View>
          </View>
          <View style={styles.textColumn}>
            <Texts {...props} centered={false} />
          </View>
        </View>
      ) : (
        <View style={[styles.narrow, { paddingHorizontal: gutter, marginTop: place.marginTop }]}>
          {art}
          <Texts {...props} centered>
            {buttons}
          </Texts>
        </View>
      )}
    </View>
  );
}

type TextsProps = PlainDetailProps & { centered: boolean; children?: ReactNode };

function Texts({ eyebrow, title, lines, status, overview, credits, centered, children }: TextsProps) {
  const text = useStyles(makeText);
  const middle = centered && text.centered;
  return (
    <View style={styles.texts}>
      {!!eyebrow && <Text style={[text.eyebrow, middle]}>{eyebrow}</Text>}
      <Text
        accessibilityRole="header"
        numberOfLines={3}
        style={[text.title, middle, scriptStyle(title, centered ? text.centered : text.title, !centered)]}
      >
        {title}
      </Text>
      {lines.length > 0 && <Text style={[text.facts, middle]}>{lines.join(' · ')}</Text>}
      {children}
      {status}
      {!!overview && <Overview text={overview} />}
      {credits?.map((credit) => (
        <Text key={credit} numberOfLines={3} style={text.credit}>
          {credit}
        </Text>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  centred: { alignSelf: 'center' },
  hero: { width: '100%', overflow: 'hidden' },
  art: { alignSelf: 'center', borderRadius: radius.md },
  columns: { flexDirection: 'row', alignItems: 'flex-start', alignSelf: 'center', gap: spacing.xxxl },
  artColumn: { alignItems: 'center', gap: spacing.xl },
  buttons: { gap: spacing.lg },
  textColumn: {
    flex: 1,
    maxWidth: isTV ? scaled(sizes.readableWidth) : sizes.readableWidth,
    paddingTop: spacing.xl,
  },
  narrow: { gap: spacing.lg },
  texts: { width: '100%', gap: spacing.md },
});

const makeText = createStyles(({ c }) => ({
  centered: { textAlign: 'center' },
  eyebrow: { ...font(type.subheadline), fontWeight: '600', color: c.text2 },
  title: { ...font(type.title1), color: c.text },
  facts: { ...font(type.footnote, { tabular: true }), color: c.text2 },
  credit: { ...font(type.footnote), color: c.text2 },
}));
