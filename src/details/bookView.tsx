import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { View } from 'react-native';
import { openItemMenu } from '@/actions/itemMenu';
import { bookByFile, withCover } from '@/api/books';
import { useChildren, useItem } from '@/api/hooks';
import { isBookOfParts } from '@/api/itemTypes';
import { useBookFiles } from '@/api/musicHooks';
import { secondsToTicks, ticksToSeconds } from '@/api/ticks';
import { TrackRow } from '@/browse/trackRow';
import { useOpenItem } from '@/navigation/openItem';
import { type Chapter, chaptersOf } from '@/playback/chapters';
import { player } from '@/playback/player';
import { spacing } from '@/theme/tokens';
import { LoadingState } from '@/ui/skeletons';
import { ErrorState } from '@/ui/states';
import { filmFacts } from './facts';
import { DetailScaffold } from './scaffold';
import { CastAndSimilar } from './sections';
import type { DetailViewProps } from './videoViews';

/** Beside a chapter stands when it begins. */
const asRow = ({ name, start }: Chapter): BaseItemDto => ({
  Name: name,
  RunTimeTicks: secondsToTicks(start),
});

/** An audiobook with its files, or with the chapters of its only one. */
export function BookDetail({ item, onRefresh }: DetailViewProps) {
  const openItem = useOpenItem();
  // Whichever of its files was opened, the whole book shows.
  const mayBePart = !item.IsFolder && (isBookOfParts(item) || item.Album !== item.Name);
  const above = useItem(mayBePart ? (item.ParentId ?? undefined) : undefined).data;
  const folder = item.IsFolder ? item : above;
  const isWhole = !!folder && isBookOfParts(folder);
  const inFolder = useChildren(isWhole ? folder.Id : undefined, 'tracks');
  // A folder of other books, too, may be the whole library.
  const amongOthers = useBookFiles(item, !!folder && !isWhole);
  const parts = isWhole ? inFolder : amongOthers;
  const own = parts.data ?? [];
  const hasFiles = own.length > 1;
  const book = isWhole ? folder : hasFiles ? { ...bookByFile(own), ParentId: item.ParentId } : item;
  const files = withCover(book, own);
  const chapters = chaptersOf(book.Chapters, ticksToSeconds(book.RunTimeTicks));
  const rows = hasFiles ? files : chapters.map(asRow);
  const author = book.AlbumArtists?.[0];
  return (
    <DetailScaffold
      item={book}
      eyebrow={book.AlbumArtist || author?.Name}
      onEyebrowPress={
        author?.Id ? () => openItem({ Id: author.Id, Type: 'MusicArtist', Name: author.Name }) : undefined
      }
      meta={filmFacts(book)}
      playable
      onRefresh={() => Promise.all([onRefresh(), folder && parts.refetch()])}
      beforeRows={
        <View style={{ marginTop: spacing.xl }}>
          {parts.isLoading && <LoadingState rows={6} />}
          {parts.error && !parts.data && (
            <ErrorState compact error={parts.error} onRetry={() => void parts.refetch()} />
          )}
        </View>
      }
      rows={rows}
      rowKey={({ Id }, index) => Id ?? String(index)}
      renderRow={(row, index) => (
        <TrackRow
          item={row}
          index={index}
          last={index === rows.length - 1}
          onPress={() =>
            player.play(
              hasFiles
                ? { item: row, list: rows, index, context: book }
                : { item: book, startPositionTicks: secondsToTicks(chapters[index]?.start ?? 0) },
            )
          }
          onLongPress={hasFiles ? openItemMenu : undefined}
        />
      )}
      footer={<CastAndSimilar item={book} similar={!isWhole} />}
    />
  );
}
