import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useQuery } from '@tanstack/react-query';
import { type ReactNode, useState } from 'react';
import { ActivityIndicator, Text, View } from 'react-native';
import { useApi } from '@/accounts/session';
import { queryKeys } from '@/api/cache';
import { getEditablePlaylists } from '@/api/playlists';
import { haptic } from '@/platform/haptics';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, radius, sizes, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvScrollView } from '@/tvfocus/scroll';
import { counted } from '@/ui/format';
import { Icon } from '@/ui/icon';
import { ItemImage } from '@/ui/itemImage';
import { makeSheetStyles, Sheet, SheetRow } from '@/ui/sheet';
import { ErrorState } from '@/ui/states';
import { useTopHost } from '@/ui/topHost';
import { NameRow } from './nameRow';
import { addItems, createWith } from './operations';
import { recentPlaylistIds } from './recent';
import { RenameSheet } from './renameSheet';
import { fits, playlistMediaFor, sheetOrder } from './rules';
import { type AddPhase, beginAdd, closeAddSheet, endAdd, startNaming, useSheets } from './sheets';

/** Draws the playlist sheets, which open from anywhere. Where several are mounted, the newest draws them. */
export function AddToPlaylistHost() {
  if (!useTopHost('playlists')) return null;
  return (
    <>
      <AddSheet />
      <RenameSheet />
    </>
  );
}

type OpenPhase = Exclude<AddPhase, { name: 'closed' }>;

function AddSheet() {
  const add = useSheets((sheets) => sheets.add);
  return (
    <Sheet
      visible={add.name !== 'closed'}
      title="Add to playlist"
      subtitle={add.name === 'closed' ? undefined : whatIsAdded(add.items)}
      onClose={closeAddSheet}
    >
      {add.name !== 'closed' && <Choices key={add.token} add={add} />}
    </Sheet>
  );
}

const whatIsAdded = ([first, ...others]: readonly BaseItemDto[]) =>
  others.length ? `${others.length + 1} items` : (first?.Name ?? undefined);

const FRESH_MS = 30_000;

/** The playlists that these items may go into. */
function useChoices(items: readonly BaseItemDto[]) {
  const { api, userId, scope } = useApi();
  const media = playlistMediaFor(items);
  const [recentIds] = useState(recentPlaylistIds);
  const { data, error, isLoading, refetch } = useQuery({
    queryKey: queryKeys.playlists(scope, media),
    queryFn: () => getEditablePlaylists(api, userId),
    staleTime: FRESH_MS,
  });
  const fitting = data?.filter((playlist) => fits(playlist, media));
  return { media, groups: fitting && sheetOrder(fitting, recentIds), error, isLoading, refetch };
}

async function addTo(playlist: BaseItemDto): Promise<void> {
  const begun = beginAdd(playlist.Id ?? 'x');
  if (!begun) return;
  const added = await addItems(playlist, begun.items);
  if (endAdd(begun.token, added) && added) haptic('success');
}

async function create(name: string): Promise<void> {
  const begun = beginAdd('new');
  if (!begun) return;
  const created = (await createWith(name, begun.items)) !== null;
  if (endAdd(begun.token, created) && created) haptic('success');
}

function Choices({ add }: { add: OpenPhase }) {
  const { c } = useTheme();
  const sheetStyles = useStyles(makeSheetStyles);
  const styles = useStyles(makeStyles);
  const { media, groups, error, isLoading, refetch } = useChoices(add.items);
  const naming = add.name === 'naming' || (add.name === 'submitting' && add.back === 'naming');
  const target = add.name === 'submitting' ? add.target : null;
  return (
    <TvScrollView
      style={styles.list}
      contentContainerStyle={styles.content}
      keyboardShouldPersistTaps="handled"
    >
      <View style={sheetStyles.group}>
        {naming ? (
          <NameRow button="Create" busy={target === 'new'} onSubmit={create} />
        ) : (
          <SheetRow last preferredFocus accessibilityLabel="New playlist" onPress={startNaming}>
            <View style={styles.newArt}>
              <Icon name="plus" size={ICON} color={c.accent} />
            </View>
            <Text style={[sheetStyles.rowText, { color: c.accent }]}>New playlist</Text>
          </SheetRow>
        )}
      </View>
      {isLoading && <ActivityIndicator color={c.text3} style={styles.spinner} />}
      {!groups && error && <ErrorState compact error={error} onRetry={refetch} style={styles.error} />}
      {groups && (
        <>
          <Group title="Recent">{rowsOf(groups.recent, target)}</Group>
          <Group title={groups.recent.length ? 'All playlists' : 'Playlists'}>
            {rowsOf(groups.all, target)}
          </Group>
          {!groups.recent.length && !groups.all.length && (
            <Text style={styles.empty}>
              {`No ${media === 'Audio' ? 'music' : 'video'} playlists yet. Make one above.`}
            </Text>
          )}
        </>
      )}
    </TvScrollView>
  );
}

const rowsOf = (playlists: readonly BaseItemDto[], target: string | null) =>
  playlists.map((playlist, at) => (
    <PlaylistRow
      key={playlist.Id ?? at}
      playlist={playlist}
      last={at === playlists.length - 1}
      busy={target !== null && target === playlist.Id}
    />
  ));

function Group({ title, children }: { title: string; children: ReactNode[] }) {
  const sheetStyles = useStyles(makeSheetStyles);
  const styles = useStyles(makeStyles);
  if (!children.length) return null;
  return (
    <View>
      <Text accessibilityRole="header" style={styles.header}>
        {title.toUpperCase()}
      </Text>
      <View style={sheetStyles.group}>{children}</View>
    </View>
  );
}

type PlaylistRowProps = { playlist: BaseItemDto; last: boolean; busy: boolean };

function PlaylistRow({ playlist, last, busy }: PlaylistRowProps) {
  const { c } = useTheme();
  const sheetStyles = useStyles(makeSheetStyles);
  const styles = useStyles(makeStyles);
  const { Name, ChildCount: count } = playlist;
  return (
    <SheetRow last={last} accessibilityLabel={`Add to ${Name ?? ''}`} onPress={() => addTo(playlist)}>
      <ItemImage
        item={playlist}
        variant="square"
        width={ART}
        aspectRatio={1}
        rounded={isTvModern ? u(8) : radius.sm}
        hideArtTitle
      />
      <View style={styles.texts}>
        <Text numberOfLines={1} style={[sheetStyles.rowText, styles.name]}>
          {Name}
        </Text>
        {!!count && <Text style={styles.count}>{counted(count, 'item')}</Text>}
      </View>
      {busy && <ActivityIndicator color={c.text2} />}
    </SheetRow>
  );
}

const ART = isTvModern ? u(64) : scaled(44);
const ICON = isTvModern ? u(32) : scaled(iconSize.md);

const makeStyles = createStyles(({ c }) => ({
  list: { flexGrow: 0 },
  content: { gap: isTvModern ? u(16) : spacing.md },
  newArt: { width: ART, alignItems: 'center' },
  spinner: { padding: spacing.xl },
  error: { marginHorizontal: 0 },
  empty: {
    ...(isTvModern ? tvFont(tvm.type.body) : font(type.subheadline)),
    color: c.text2,
    textAlign: 'center',
    padding: spacing.xl,
  },
  header: isTvModern
    ? { ...tvFont(tvm.type.meta), color: c.text2, marginHorizontal: u(24), marginBottom: u(8) }
    : {
        ...font(type.footnote),
        color: c.text2,
        marginHorizontal: spacing.lg,
        marginTop: spacing.sm,
        marginBottom: sizes.sectionHeaderGap,
      },
  texts: { flex: 1 },
  name: { flex: 0 },
  count: { ...(isTvModern ? tvFont(tvm.type.meta) : font(type.footnote)), color: c.text2 },
}));
