import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles } from '@/theme/theme';
import { radius, spacing, type TypeToken, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';

const text = (token: TypeToken, onModernTv: TypeToken, tabular = false) =>
  isTvModern ? tvFont(onModernTv, { tabular }) : font(token, { tabular });

/** A length of phones and tablets, and the modern TV look's in its place. */
export const length = (n: number, onModernTv: number): number => (isTvModern ? u(onModernTv) : scaled(n));

export const gap = {
  /** Between the cards of a page. */
  cards: length(spacing.lg, 24),
  /** Between the parts of a page. */
  parts: length(spacing.xxl, tvm.size.sectionGap),
  lines: length(spacing.sm, 10),
  items: length(spacing.md, 16),
  padding: length(spacing.lg, 28),
};

/** The texts and boxes of the pages of a server. */
export const makeAdminStyles = createStyles(({ c }) => ({
  figure: { ...text(type.title1, tvm.type.playerTitle, true), color: c.text },
  title: { ...text(type.title2, tvm.type.rowTitle), color: c.text },
  name: { ...text(type.headline, tvm.type.toolbar), color: c.text, flexShrink: 1 },
  text: { ...text(type.subheadline, tvm.type.meta), color: c.text },
  note: { ...text(type.footnote, tvm.type.tileMeta, true), color: c.text2 },
  mono: { fontFamily: 'monospace', letterSpacing: 0 },
  fill: { flex: 1, minWidth: 0 },
  line: { flexDirection: 'row', alignItems: 'center', gap: gap.items },
  /** Goes on below where there is no room. */
  wrap: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: gap.lines },
  /** A TV's bare buttons have room around their words, which begin in line with the text above. */
  buttons: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: gap.lines,
    marginLeft: isTvModern ? -u(tvm.size.actionPadX) : 0,
  },
  ends: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'space-between', columnGap: gap.items },
  /** The words before a figure or badge, which goes below them where letters are large. */
  words: { flexGrow: 1, flexShrink: 1, flexBasis: 130 },
  stack: { gap: gap.parts },
  lines: { gap: gap.lines },
  /** The same in a card, with room for the frame that a TV's focus draws. */
  framedLines: { gap: gap.lines, ...(isTV && { padding: gap.items, margin: -gap.items }) },
  card: {
    gap: gap.items,
    // On the modern TV look the plate behind a bare button's words reaches into it.
    padding: length(spacing.lg, 40),
    backgroundColor: c.surface,
    borderRadius: isTvModern ? u(20) : radius.lg,
    borderCurve: 'continuous',
  },
  warning: { color: c.warning },
  danger: { color: c.danger },
  quiet: { color: c.text2 },
}));
