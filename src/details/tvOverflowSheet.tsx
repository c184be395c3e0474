import { Text, View } from 'react-native';
import { useItemActions } from '@/actions/itemActions';
import { actionSections } from '@/registry/itemActions';
import { isTV } from '@/theme/flags';
import { scaled } from '@/theme/text';
import { useStyles, useTheme } from '@/theme/theme';
import { iconSize } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { TvScrollView } from '@/tvfocus/scroll';
import { Icon, type IconName } from '@/ui/icon';
import { afterSheets, makeSheetStyles, Sheet, SheetRow } from '@/ui/sheet';
import type { HeroAction } from './heroLayout';
import type { DetailTop } from './page';

type TvOverflowSheetProps = {
  top: Pick<DetailTop, 'item' | 'hasMenu'>;
  /** Null while the sheet is closed. */
  actions: readonly HeroAction[] | null;
  onClose(): void;
};

/** The buttons that a page's row had no room for, and then all that can be done with the item. */
export function TvOverflowSheet({ top, actions, onClose }: TvOverflowSheetProps) {
  return (
    <Sheet visible={actions !== null} title={top.item.Name} onClose={onClose}>
      <Rows top={top} actions={actions ?? []} onClose={onClose} />
    </Sheet>
  );
}

type Row = { key: string; label: string; icon: IconName; danger?: boolean; run(): void };

function Rows({
  top: { item, hasMenu },
  actions,
  onClose,
}: TvOverflowSheetProps & { actions: readonly HeroAction[] }) {
  const { c } = useTheme();
  const styles = useStyles(makeSheetStyles);
  const { actions: registered, run, titleOf } = useItemActions(item, item.Id);
  const groups: Row[][] = [
    actions.map(({ key, label, icon, onPress }) => ({ key: key ?? label, label, icon, run: onPress })),
    ...actionSections(hasMenu ? registered : []).map((section) =>
      section.actions.map((action) => ({
        key: action.id,
        label: titleOf(action),
        icon: action.icon as IconName,
        danger: action.destructive,
        run: () => void run(action),
      })),
    ),
  ];
  return (
    <TvScrollView style={{ flexGrow: 0 }} contentContainerStyle={{ gap: u(16) }}>
      {groups.map((rows, group) => (
        <View key={rows[0]?.key} style={styles.group}>
          {rows.map(({ key, label, icon, danger, run }, at) => (
            <SheetRow
              key={key}
              accessibilityLabel={label}
              last={at === rows.length - 1}
              preferredFocus={isTV && group === 0 && at === 0}
              onPress={() => {
                onClose();
                afterSheets(run);
              }}
            >
              <Icon name={icon} size={scaled(iconSize.md)} color={danger ? c.danger : c.text} />
              <Text style={[styles.rowText, danger && { color: c.danger }]}>{label}</Text>
            </SheetRow>
          ))}
        </View>
      ))}
    </TvScrollView>
  );
}
