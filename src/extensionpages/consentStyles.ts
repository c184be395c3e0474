import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles } from '@/theme/theme';
import { radius, sizes, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';

const badge = isTvModern ? u(112) : scaled(56);

export const makeConsentStyles = createStyles(({ c }) => ({
  action: { gap: isTvModern ? u(24) : spacing.lg },
  note: {
    ...(isTvModern ? tvFont(tvm.type.tileMeta) : font(type.footnote)),
    color: c.text2,
    textAlign: 'center',
  },
  loading: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    minHeight: scaled(sizes.settingsRow),
  },
  head: { flexDirection: 'row', alignItems: 'center', gap: isTvModern ? u(28) : spacing.lg },
  framed: { padding: isTvModern ? u(20) : spacing.md },
  badge: {
    width: badge,
    height: badge,
    borderRadius: radius.lg,
    borderCurve: 'continuous',
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: c.accent,
  },
  // A TV's switch is drawn larger than the room that it takes.
  texts: { flex: 1, gap: spacing.xxs, ...(isTV && { marginRight: u(48) }) },
  name: { ...(isTvModern ? tvFont(tvm.type.rowTitle) : font(type.title3)), color: c.text },
  detail: {
    ...(isTvModern ? tvFont(tvm.type.tileMeta) : font(type.footnote)),
    color: c.text2,
    flexShrink: 1,
  },
  permission: { ...(isTvModern ? tvFont(tvm.type.body) : font(type.body)), fontWeight: '600', color: c.text },
  added: { ...(isTvModern ? tvFont(tvm.type.body) : font(type.body)), color: c.text, flexShrink: 1 },
  trouble: { ...(isTvModern ? tvFont(tvm.type.body) : font(type.body)), color: c.danger, flexShrink: 1 },
  sensitive: { backgroundColor: c.surface2 },
  danger: { color: c.danger },
}));
