import { font, scaled } from '@/theme/text';
import { createStyles, type Theme } from '@/theme/theme';
import { iconSize, radius, sizes, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';

/** Of an icon beside its words. */
export const ROW_ICON = isTvModern ? u(34) : scaled(iconSize.md);

const line = { flexDirection: 'row', alignItems: 'center' } as const;

const shared = ({ c }: Theme) =>
  ({
    // A value that finds no room beside its label stands below it.
    texts: {
      ...line,
      flex: 1,
      flexWrap: 'wrap',
      justifyContent: 'space-between',
      columnGap: isTvModern ? u(20) : scaled(spacing.md),
    },
    flex: { flex: 1 },
    page: { backgroundColor: c.bgGrouped },
    rowBorder: { borderBottomWidth: sizes.hairline, borderBottomColor: c.separator },
    rowPressed: { backgroundColor: c.surface3 },
    actionRow: { justifyContent: 'center' },
    labels: { flexShrink: 1 },
  }) as const;

const classic = (theme: Theme) => {
  const { c, scheme } = theme;
  return {
    ...shared(theme),
    content: { padding: spacing.lg, paddingBottom: spacing.huge * 2 },
    inner: {
      width: '100%',
      maxWidth: scaled(sizes.settingsMaxWidth),
      alignSelf: 'center',
      gap: spacing.xxl,
    },
    account: {
      minHeight: scaled(sizes.settingsAccountRow + 12),
      gap: scaled(spacing.md),
      paddingHorizontal: scaled(spacing.lg),
    },
    name: { ...font(type.headline), color: c.text },
    muted: { ...font(type.subheadline), color: c.text2, marginTop: spacing.xxs },
    section: { gap: spacing.sm - 2 },
    sectionTitle: {
      ...font(type.footnote),
      letterSpacing: 0.4,
      color: c.text2,
      marginLeft: scaled(spacing.lg),
    },
    footer: { ...font(type.footnote), color: c.text2, marginHorizontal: scaled(spacing.lg) },
    card: {
      backgroundColor: c.surface,
      borderRadius: radius.lg,
      borderCurve: 'continuous',
      overflow: 'hidden',
    },
    rowPad: { ...line, paddingLeft: scaled(spacing.lg), gap: scaled(spacing.md) },
    row: { ...line, minHeight: scaled(sizes.settingsRow), gap: scaled(spacing.md) },
    rowBody: {
      flex: 1,
      justifyContent: 'space-between',
      gap: scaled(spacing.sm),
      paddingRight: scaled(spacing.lg),
      paddingVertical: spacing.sm,
    },
    leading: {
      width: scaled(sizes.settingsIcon),
      height: scaled(sizes.settingsIcon),
      borderRadius: sizes.settingsIconRadius,
      borderCurve: 'continuous',
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: scheme === 'light' ? c.text3 : c.surface3,
    },
    label: { ...font(type.body), color: c.text, flexShrink: 1 },
    detail: { ...font(type.footnote), color: c.text2 },
    trailing: { ...line, gap: scaled(spacing.sm) },
    value: { ...font(type.body), color: c.text2, flexShrink: 1 },
    destructive: { ...font(type.body), color: c.danger, textAlign: 'center' },
  } as const;
};

const modern = (theme: Theme) => {
  const { c } = theme;
  const rowText = {
    ...tvFont(tvm.type.body),
    fontSize: u(30),
    lineHeight: u(36),
    fontWeight: '500',
  } as const;
  return {
    ...shared(theme),
    content: { paddingHorizontal: u(tvm.size.gutter), paddingTop: 0, paddingBottom: u(96) },
    inner: { width: u(1120), maxWidth: '100%', alignSelf: 'flex-start', gap: u(tvm.size.sectionGap) },
    account: { minHeight: u(120), gap: u(20), paddingHorizontal: u(24) },
    name: { ...tvFont(tvm.type.rowTitle), color: c.text },
    muted: { ...tvFont(tvm.type.body), color: c.text2 },
    section: { gap: u(12) },
    sectionTitle: { ...tvFont(tvm.type.eyebrow), color: c.text3, marginLeft: u(24) },
    footer: {
      ...tvFont(tvm.type.meta),
      fontSize: u(24),
      lineHeight: u(32),
      fontWeight: '400',
      color: c.text3,
      marginHorizontal: u(24),
    },
    card: { backgroundColor: c.surface, borderRadius: u(20), borderCurve: 'continuous', overflow: 'hidden' },
    rowPad: { ...line, paddingLeft: u(24), gap: u(20) },
    row: { ...line, minHeight: u(tvm.size.listRowHeight), gap: u(20) },
    rowBody: {
      flex: 1,
      justifyContent: 'space-between',
      gap: u(12),
      paddingRight: u(24),
      paddingVertical: u(8),
    },
    leading: { width: u(34), height: u(34), alignItems: 'center', justifyContent: 'center' },
    label: { ...rowText, color: c.text, flexShrink: 1 },
    detail: { ...tvFont(tvm.type.tileMeta), color: c.text2 },
    trailing: { ...line, gap: u(12) },
    value: { ...tvFont(tvm.type.body), color: c.text2, flexShrink: 1 },
    destructive: { ...rowText, color: c.danger, textAlign: 'center' },
  } as const;
};

/** For pages of settings and for rows of a screen's own, so that they match. */
export const makeSettingsStyles = createStyles((theme) => (isTvModern ? modern(theme) : classic(theme)));
