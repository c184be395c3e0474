import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { Text, View } from 'react-native';
import { actionSections, type ItemAction } from '@/registry/itemActions';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, radius, spacing, type } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvScrollView } from '@/tvfocus/scroll';
import { Icon } from '@/ui/icon';
import { ItemImage } from '@/ui/itemImage';
import { afterSheets, makeSheetStyles, Sheet, SheetRow } from '@/ui/sheet';
import { useItemActions } from './itemActions';

type ItemActionSheetProps = {
  item: BaseItemDto;
  visible: boolean;
  /** The id of the item whose page lies beneath. */
  here?: string;
  onClose(): void;
};

/** Everything that can be done with an item. */
export function ItemActionSheet({ item, visible, here, onClose }: ItemActionSheetProps) {
  return (
    <Sheet
      visible={visible}
      title={item.Name}
      subtitle={subtitleOf(item)}
      art={
        !isTV && (
          <ItemImage
            item={item}
            variant="square"
            width={scaled(44)}
            aspectRatio={1}
            rounded={radius.sm}
            hideArtTitle
          />
        )
      }
      onClose={onClose}
    >
      <Actions item={item} here={here} onClose={onClose} />
    </Sheet>
  );
}

const subtitleOf = ({ AlbumArtist, Artists, SeriesName, ProductionYear }: BaseItemDto) =>
  (AlbumArtist ?? Artists?.[0] ?? SeriesName) || (ProductionYear ? String(ProductionYear) : undefined);

function Actions({ item, here, onClose }: Omit<ItemActionSheetProps, 'visible'>) {
  const sheetStyles = useStyles(makeSheetStyles);
  const styles = useStyles(makeStyles);
  const { actions, run, titleOf } = useItemActions(item, here);
  const sections = actionSections(actions);
  const pick = (action: ItemAction) => {
    onClose();
    // What it opens is a sheet or dialog too, as often as not.
    afterSheets(() => void run(action));
  };
  return (
    <TvScrollView style={styles.list} contentContainerStyle={styles.content}>
      {sections.map(({ key, actions }, section) => (
        <View key={key} style={sheetStyles.group}>
          {actions.map((action, at) => (
            <ActionRow
              key={action.id}
              action={action}
              title={titleOf(action)}
              last={at === actions.length - 1}
              preferredFocus={isTV && section === 0 && at === 0}
              onPress={() => pick(action)}
            />
          ))}
        </View>
      ))}
      {isTV && (
        <View style={sheetStyles.group}>
          <SheetRow last accessibilityLabel="Cancel" preferredFocus={!sections.length} onPress={onClose}>
            <Text style={[sheetStyles.rowText, !isTvModern && styles.cancel]}>Cancel</Text>
          </SheetRow>
        </View>
      )}
    </TvScrollView>
  );
}

type ActionRowProps = {
  action: ItemAction;
  title: string;
  last: boolean;
  preferredFocus: boolean;
  onPress(): void;
};

function ActionRow({ action: { icon, destructive }, title, ...row }: ActionRowProps) {
  const { c } = useTheme();
  const sheetStyles = useStyles(makeSheetStyles);
  const color = destructive ? c.danger : c.text;
  return (
    <SheetRow accessibilityLabel={title} {...row}>
      <Icon name={icon} size={isTvModern ? u(32) : scaled(iconSize.md)} color={color} grows />
      <Text style={[sheetStyles.rowText, { color }]}>{title}</Text>
    </SheetRow>
  );
}

const makeStyles = createStyles(({ c }) => ({
  list: { flexGrow: 0 },
  content: { gap: isTvModern ? u(16) : spacing.md },
  cancel: { ...font(type.headline), color: c.text, textAlign: 'center' },
}));
