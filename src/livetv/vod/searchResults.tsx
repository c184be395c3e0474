import { PlainGrid } from '@/browse/plainGrid';
import type { PlainTileData } from '@/browse/plainTile';
import { useVodSearch } from '@/iptv/vod/hooks';
import type { VodKind } from '@/iptv/vod/records';
import { Note } from './pageParts';
import { tileOfItem } from './tiles';

type SearchResultsProps = { kind: VodKind; id: string; query: string; onOpen(tile: PlainTileData): void };

export function SearchResults({ kind, id, query, onOpen }: SearchResultsProps) {
  const { status, error, results } = useVodSearch(id, kind, query);
  const note =
    status === 'loading' || status === 'idle'
      ? 'Loading every title to search. A large catalogue can take a minute.'
      : status === 'error'
        ? error
        : `No titles match "${query}".`;
  return (
    <PlainGrid
      items={results.map((title) => tileOfItem(kind, title))}
      onPress={onOpen}
      focusFirstTile={false}
      ListEmptyComponent={<Note text={note ?? ''} centred />}
    />
  );
}
