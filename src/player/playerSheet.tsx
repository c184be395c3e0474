import type { ReactNode, Ref } from 'react';
import { Text, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles, darkTheme, ThemeContext, useStyles } from '@/theme/theme';
import { iconSize, radius, spacing, type } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvScrollView } from '@/tvfocus/scroll';
import { Icon, type IconName } from '@/ui/icon';
import { afterSheets, makeSheetStyles, Sheet, SheetRow } from '@/ui/sheet';
import { type ShownRow, type ShownSection, useOpeningList } from './sheetList';
import { c } from './tokens';

export type PlayerSheetRow = {
  /** Unique in the whole sheet. */
  key: string;
  label: string;
  detail?: string | null;
  icon?: IconName;
  selected?: boolean;
  destructive?: boolean;
  onPress: () => void;
};

export type PlayerSheetSection = {
  title: string;
  /** Shown when there are no rows; "None" by default. */
  empty?: string;
  rows: PlayerSheetRow[];
  /** Stays in sight above the others, without its title; on a TV it scrolls with them. */
  pinned?: boolean;
};

export type PlayerSheetInfoRow = { key: string; label: string; detail?: string | null };

export type PlayerSheetProps = {
  visible: boolean;
  title: string;
  subtitle?: string;
  art?: ReactNode;
  sections: PlayerSheetSection[];
  info?: PlayerSheetInfoRow[];
  /** Between the info rows and the sections. */
  aside?: ReactNode;
  /** On a TV: the key of each row that gains the focus. */
  onFocusKey?: (key: string) => void;
  onClose: () => void;
};

/** The choices of a player. A pick closes the sheet; what it does comes once the sheet is gone. */
export function PlayerSheet({ visible, title, subtitle, art, onClose, ...content }: PlayerSheetProps) {
  return (
    <ThemeContext value={darkTheme}>
      <Sheet visible={visible} title={title} subtitle={subtitle} art={art} onClose={onClose}>
        <Content {...content} onClose={onClose} />
      </Sheet>
    </ThemeContext>
  );
}

type ContentProps = Pick<PlayerSheetProps, 'sections' | 'info' | 'aside' | 'onFocusKey' | 'onClose'>;

function Content({ sections, info = [], aside, onFocusKey, onClose }: ContentProps) {
  const sheetStyles = useStyles(makeSheetStyles);
  const styles = useStyles(makeStyles);
  const rows = sections.flatMap((section) => section.rows);
  const chosenAt = rows.findIndex((row) => row.selected);
  const preferred = (rows[chosenAt] ?? sections[0]?.rows[0])?.key;
  const { shown, chosen, scrolling } = useOpeningList(sections, chosenAt);
  const pick = (row: PlayerSheetRow) => {
    onClose();
    if (!row.selected) afterSheets(row.onPress);
  };
  const isPinned = ({ pinned = false }: PlayerSheetSection) => pinned && !isTV;
  const draw = (section: ShownSection) => (
    <View key={section.title} style={styles.section}>
      {!!section.title && !isPinned(section) && <Text style={styles.heading}>{section.title}</Text>}
      <View style={sheetStyles.group}>
        {section.rows.length === 0 && <Text style={styles.empty}>{section.empty ?? 'None'}</Text>}
        {section.rows.map((row, at) => (
          <OptionRow
            key={row.key}
            row={row}
            ref={row.key === preferred ? chosen : undefined}
            last={at === section.rows.length - 1}
            preferredFocus={isTV && row.key === preferred}
            onFocus={isTV && onFocusKey ? () => onFocusKey(row.key) : undefined}
            onPress={() => pick(row)}
          />
        ))}
      </View>
    </View>
  );
  return (
    <>
      {info.length > 0 && (
        <View style={[sheetStyles.group, styles.info]}>
          {info.map(({ key, label, detail }) => (
            <View key={key} accessible style={styles.infoRow}>
              <Text numberOfLines={2} style={styles.label}>
                {label}
              </Text>
              {!!detail && (
                <Text numberOfLines={2} style={styles.detail}>
                  {detail}
                </Text>
              )}
            </View>
          ))}
        </View>
      )}
      {aside && <View style={styles.info}>{aside}</View>}
      {shown.filter(isPinned).map((section) => (
        <View key={section.title} style={styles.info}>
          {draw(section)}
        </View>
      ))}
      <TvScrollView {...scrolling} centred style={styles.list} contentContainerStyle={styles.sections}>
        {shown.filter((section) => !isPinned(section)).map(draw)}
      </TvScrollView>
    </>
  );
}

type OptionRowProps = {
  row: ShownRow;
  ref?: Ref<View>;
  last: boolean;
  preferredFocus: boolean;
  onFocus?: () => void;
  onPress: () => void;
};

function OptionRow({ row, ...control }: OptionRowProps) {
  const styles = useStyles(makeStyles);
  const { label, detail, icon, selected = false, destructive } = row;
  const glyph = isTvModern ? u(30) : scaled(iconSize.md);
  return (
    <SheetRow
      accessibilityRole="radio"
      accessibilityLabel={detail ? `${label}, ${detail}` : label}
      checked={selected}
      still={row.isStill}
      {...control}
    >
      {icon && <Icon name={icon} size={glyph} color={destructive ? c.danger : c.text2} />}
      <View style={styles.texts}>
        <Text
          numberOfLines={2}
          style={[styles.label, selected && styles.selected, destructive && styles.destructive]}
        >
          {label}
        </Text>
        {!!detail && (
          <Text numberOfLines={2} style={styles.detail}>
            {detail}
          </Text>
        )}
      </View>
      {selected && <Icon name="checkmark" size={glyph} color={c.accent} weight="semibold" />}
    </SheetRow>
  );
}

const indent = isTvModern ? u(24) : spacing.lg;

const makeStyles = createStyles(() => ({
  info: { marginBottom: scaled(spacing.md) },
  infoRow: { paddingHorizontal: indent, paddingVertical: spacing.sm, gap: spacing.xxs },
  // Where it cuts through a card of rows, that still has round corners.
  list: { flexGrow: 0, ...(!isTV && { borderRadius: radius.lg }) },
  sections: { gap: scaled(spacing.lg) },
  section: { gap: spacing.sm },
  heading: { ...font(type.footnote), fontWeight: '600', color: c.text2, marginLeft: indent },
  empty: {
    ...font(type.callout),
    color: c.text3,
    paddingHorizontal: indent,
    paddingVertical: scaled(spacing.lg),
  },
  texts: { flex: 1, gap: spacing.xxs },
  label: { ...font(type.body), color: c.text },
  selected: { color: c.accent, fontWeight: '600' },
  destructive: { color: c.danger },
  detail: { ...font(type.footnote), color: c.text2 },
}));
