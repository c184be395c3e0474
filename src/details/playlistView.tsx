import { useIsFocused } from 'expo-router';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { errorText } from '@/accounts/errors';
import { openItemMenu } from '@/actions/itemMenu';
import { useChildren, useFirstEntries } from '@/api/hooks';
import { canQueue, useQueueSwipe } from '@/browse/queueSwipe';
import { SwipeRow } from '@/browse/swipeRow';
import { TrackRow } from '@/browse/trackRow';
import { isMusicPlaylist, playEntries } from '@/playback/playItem';
import { shuffled } from '@/playback/shuffled';
import { removeItems } from '@/playlists/operations';
import { useCanEditPlaylist } from '@/playlists/rights';
import { entryKeys, isEmptyPlaylist } from '@/playlists/rules';
import { openRenamePlaylist } from '@/playlists/sheets';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';
import { useTvBack } from '@/tvfocus/remote';
import { counted, formatDuration } from '@/ui/format';
import { LoadingState } from '@/ui/skeletons';
import { ErrorState } from '@/ui/states';
import { toastWarning } from '@/ui/toast';
import type { HeroAction } from './heroLayout';
import { PlaylistEditor } from './playlistEditor';
import { DetailScaffold } from './scaffold';
import type { DetailViewProps } from './videoViews';

const EMPTY = 'This playlist is empty. Use “Add to playlist” on any song or video.';

export function PlaylistDetail({ item, onRefresh }: DetailViewProps) {
  const { data, error, isPending, refetch } = useChildren(item.Id, 'playlist');
  const [editing, setEditing] = useState(false);
  const isOnTop = useIsFocused();
  useTvBack(editing && isOnTop, () => setEditing(false));
  const swipes = useQueueSwipe();
  const styles = useStyles(makeStyles);
  const first = useFirstEntries(item, 'playlist', !data);
  const entries = data ?? first;
  // The entries are newer than the count that came with the playlist.
  const playlist = data ? { ...item, ChildCount: data.length } : item;
  const isEmpty = isEmptyPlaylist(playlist);
  const keys = entryKeys(entries);
  const playlistId = item.Id ?? '';
  const canEdit = useCanEditPlaylist(item);
  /** A press that comes before the entries waits for them. */
  const play = async ({ at = 0, isShuffled = false } = {}) => {
    const answer = data ? { data, error } : await refetch({ cancelRefetch: false });
    const { data: all } = answer;
    if (all) playEntries(item, isShuffled ? shuffled(all) : all, at);
    else toastWarning(errorText(answer.error));
  };

  const reorder: HeroAction = {
    key: 'reorder',
    icon: editing ? 'checkmark' : 'line.3.horizontal',
    label: editing ? 'Done' : 'Reorder',
    onPress: () => setEditing(!editing),
  };
  const rename: HeroAction = {
    icon: 'pencil',
    label: 'Rename',
    spare: true,
    onPress: () => openRenamePlaylist(item),
  };

  return (
    <DetailScaffold
      item={playlist}
      meta={[
        isMusicPlaylist(item, entries) ? 'Playlist' : 'Video playlist',
        playlist.ChildCount ? counted(playlist.ChildCount, 'item') : null,
        formatDuration((data ?? []).reduce((sum, { RunTimeTicks }) => sum + (RunTimeTicks ?? 0), 0)),
      ]}
      playable={!isEmpty}
      onPlay={() => void play()}
      onShuffle={isEmpty ? undefined : () => void play({ isShuffled: true })}
      extraActions={canEdit ? [...(isEmpty && !editing ? [] : [reorder]), rename] : []}
      onRefresh={() => Promise.all([onRefresh(), refetch()])}
      beforeRows={
        <View style={styles.above}>
          {isPending && !entries.length && <LoadingState rows={6} />}
          {!data && error && <ErrorState compact error={error} onRetry={refetch} />}
          {data?.length === 0 && <Text style={styles.empty}>{EMPTY}</Text>}
          {editing && data && data.length > 0 && (
            <PlaylistEditor playlistId={playlistId} entries={data} keys={keys} />
          )}
        </View>
      }
      rows={editing && data ? [] : entries}
      rowKey={(_, at) => keys[at] ?? String(at)}
      renderRow={(entry, at) => (
        <SwipeRow
          key={keys[at]}
          label="Remove"
          onSwipe={canEdit ? () => removeItems(playlistId, [entry]) : undefined}
          leading={canQueue(entry) ? swipes.addToQueue(entry) : undefined}
        >
          <TrackRow
            item={entry}
            index={at}
            showArt
            last={at === (data?.length ?? 0) - 1}
            queue="add"
            onPress={() => void play({ at })}
            onLongPress={openItemMenu}
          />
        </SwipeRow>
      )}
    />
  );
}

const makeStyles = createStyles(({ c }) => ({
  above: { marginTop: scaled(spacing.xl) },
  empty: { ...font(type.subheadline), color: c.text2, textAlign: 'center', padding: scaled(spacing.xl) },
}));
