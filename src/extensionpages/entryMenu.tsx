import { router } from 'expo-router';
import { useEffect } from 'react';
import { Text, View } from 'react-native';
import { create } from 'zustand';
import { shareLink } from '@/actions/share';
import type { ExtensionEntry } from '@/extensions/entries';
import { getExtension } from '@/extensions/store';
import { entryHref } from '@/navigation/extensionLinks';
import { features, isTV } from '@/theme/flags';
import { scaled } from '@/theme/text';
import { useStyles, useTheme } from '@/theme/theme';
import { iconSize } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvScrollView } from '@/tvfocus/scroll';
import { Icon } from '@/ui/icon';
import { afterSheets, makeSheetStyles, Sheet, SheetRow } from '@/ui/sheet';
import { canDownload, type EntryMenuRow, entryMenu } from './entryTaps';
import { downloadMedia, openMedia } from './media';
import type { ExtGroup } from './useOpenEntry';

type MenuOwner = { extId: string; entry: ExtensionEntry; group: ExtGroup };
type EntryMenu = { owner: MenuOwner; rows: EntryMenuRow[]; open: boolean };

const useMenu = create<{ menu: EntryMenu | null }>()(() => ({ menu: null }));

/** Shows what can be done with an extension's film or song. */
export function openEntryMenu(owner: MenuOwner): void {
  const ext = getExtension(owner.extId);
  const rows = ext
    ? entryMenu(owner.entry, { canDownload: canDownload(ext, features.downloads), canShare: !isTV })
    : [];
  if (rows.length) useMenu.setState({ menu: { owner, rows, open: true } });
}

const close = () => useMenu.setState(({ menu }) => ({ menu: menu && { ...menu, open: false } }));
const forget = () => useMenu.setState({ menu: null });

function run({ extId, entry, group }: MenuOwner, row: EntryMenuRow['id']): void {
  const ext = getExtension(extId);
  if (!ext) return;
  const { detail, shareUrl, title = '' } = entry;
  switch (row) {
    case 'play':
      openMedia(ext, entry);
      return;
    case 'play-start':
      openMedia(ext, entry, 0);
      return;
    case 'open':
      if (detail) router.push(entryHref(group, extId, { ...entry, detail }));
      return;
    case 'download':
      void downloadMedia(ext, entry);
      return;
    case 'share':
      if (shareUrl) void shareLink(shareUrl, title);
  }
}

/** Draws the menu, above every screen. */
export function EntryMenuHost() {
  const { menu } = useMenu();
  // It goes with the account, whose extension this is.
  useEffect(() => forget, []);
  return menu && <Menu {...menu} />;
}

function Menu({ owner, rows, open }: EntryMenu) {
  const { c } = useTheme();
  const styles = useStyles(makeSheetStyles);
  return (
    <Sheet visible={open} title={owner.entry.title} onClose={close}>
      <TvScrollView style={{ flexGrow: 0 }}>
        <View style={styles.group}>
          {rows.map(({ id, label, icon }, at) => (
            <SheetRow
              key={id}
              accessibilityLabel={label}
              last={at === rows.length - 1}
              preferredFocus={isTV && at === 0}
              onPress={() => {
                close();
                afterSheets(() => run(owner, id));
              }}
            >
              <Icon name={icon} size={isTvModern ? u(32) : scaled(iconSize.md)} color={c.text} grows />
              <Text numberOfLines={1} style={styles.rowText}>
                {label}
              </Text>
            </SheetRow>
          ))}
        </View>
      </TvScrollView>
    </Sheet>
  );
}
