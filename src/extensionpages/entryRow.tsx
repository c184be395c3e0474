import { memo, use } from 'react';
import { openItemMenu } from '@/actions/itemMenu';
import { BillboardRows, noteHomeMove, showOnBillboard, tvFocusRest } from '@/browse/billboard';
import { TilePlaceholders } from '@/browse/itemRow';
import { Tile, tileAspect, tileHeight } from '@/browse/mediaTile';
import { PlainTile } from '@/browse/plainTile';
import { TileRow } from '@/browse/tileRow';
import type { FeedRow } from '@/extensions/feedRows';
import { isTV } from '@/theme/flags';
import { type TileShape, useLayout } from '@/theme/layout';
import { useFocusPlace } from '@/tvfocus/place';
import { openEntryMenu } from './entryMenu';
import { entryTap, tileOfEntry } from './entryTaps';
import { useExtGroup, useOpenEntry } from './useOpenEntry';

const NONE: readonly FeedRow[] = [];
const keyOf = ({ entry }: FeedRow) => entry.key;

type EntryTileProps = {
  extId: string;
  row: FeedRow;
  width: number;
  shape: TileShape;
  firstFocus?: boolean;
  onFocus?(row: FeedRow, index: number): void;
  index?: number;
};

// A list calls for its tiles again when it scrolls or grows; only those whose entry changed are drawn.
/** An entry: the server's own title if it stands for one. */
export const EntryTile = memo(function EntryTile({
  extId,
  row,
  width,
  shape,
  firstFocus,
  onFocus,
  index,
}: EntryTileProps) {
  const open = useOpenEntry(extId);
  const group = useExtGroup();
  const { entry, item } = row;
  const press = () => open(row);
  const hasTap = !!entryTap(entry, { hasItem: !!item });
  const focus = onFocus && ((_: unknown, at: number) => onFocus(row, at));
  if (item)
    return (
      <Tile
        item={item}
        width={width}
        shape={shape}
        subtitle={entry.subtitle}
        preferredFocus={firstFocus}
        onPress={press}
        onLongPress={isTV ? undefined : openItemMenu}
        onFocusItem={focus}
        index={index}
      />
    );
  return (
    <PlainTile
      data={tileOfEntry(entry)}
      width={width}
      aspectRatio={tileAspect(shape)}
      onPress={hasTap ? press : undefined}
      onLongPress={entry.media && (() => openEntryMenu({ extId, entry, group }))}
      firstFocus={firstFocus}
      onFocus={focus}
      index={index}
    />
  );
});

type EntryRowProps = {
  extId: string;
  title: string;
  /** Undefined while they are loading. */
  rows: readonly FeedRow[] | undefined;
  shape: TileShape;
  onSeeAll?(): void;
  firstFocus?: boolean;
};

/** Entries side by side under a title. */
export function EntryRow({ extId, title, rows, shape, onSeeAll, firstFocus = false }: EntryRowProps) {
  const onHome = use(BillboardRows);
  const place = useFocusPlace(rows ?? NONE, keyOf);
  const width = useLayout().rowTile[shape];
  const focusTile = ({ item }: FeedRow) => {
    if (!onHome) return;
    noteHomeMove();
    if (item) tvFocusRest.push(() => showOnBillboard(item), item.Id ?? item);
  };
  return (
    <TileRow
      title={title}
      onSeeAll={onSeeAll}
      items={rows}
      keyOf={keyOf}
      place={place}
      width={width}
      height={tileHeight(shape, width)}
      onFocusItem={focusTile}
      renderTile={(row, index, onFocus) => (
        <EntryTile
          extId={extId}
          row={row}
          width={width}
          shape={shape}
          firstFocus={firstFocus && index === 0}
          onFocus={onFocus}
          index={index}
        />
      )}
      placeholder={(padV) => <TilePlaceholders shape={shape} padV={padV} firstFocus={firstFocus} />}
    />
  );
}
