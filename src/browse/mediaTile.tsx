import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { memo } from 'react';
import { View } from 'react-native';
import { menuKeyFor } from '@/actions/itemMenu';
import { useDownloadStatus } from '@/downloads/hooks';
import { savedName, useSavedId } from '@/downloads/links';
import { openOver } from '@/navigation/goTo';
import { isTV } from '@/theme/flags';
import { type TileShape, titleLines } from '@/theme/layout';
import { radius } from '@/theme/tokens';
import { joined, playedFraction, remainingLabel, subtitleFor } from '@/ui/format';
import { SHAPES, shapeFor } from '@/ui/imageRules';
import { ItemImage } from '@/ui/itemImage';
import { Touchable } from '@/ui/touchable';
import { tvFocusRest } from './billboard';
import { CircleCaption, CircleFocus } from './circleTile';
import { downloadLabel, useSongMark } from './marks';
import { ProgressBar, TileBadge, TitleOnArt } from './tileMarks';
import { captionHeight, TileCaption, TileFocusFill, TvArtRing, tvTileRadius } from './tvCaption';

export const tileAspect = (shape: TileShape): number => SHAPES[shape].aspect;

/** How high a tile will be, for lists that leave room for it. */
export function tileHeight(shape: TileShape, width: number, withCaption = true): number {
  const art = width / tileAspect(shape);
  return withCaption ? art + captionHeight() : art;
}

export type TileProps = {
  item: BaseItemDto;
  width: number;
  shape?: TileShape;
  onPress(item: BaseItemDto): void;
  onLongPress?(item: BaseItemDto): void;
  /** In place of the item's own title. */
  title?: string | null;
  /** In place of the item's own second line; null hides it. */
  subtitle?: string | null;
  showProgress?: boolean;
  titleOnArt?: boolean;
  artOnly?: boolean;
  /** On a TV the screen's focus begins here. */
  preferredFocus?: boolean;
  onFocusItem?(item: BaseItemDto, index: number): void;
  /** Its place in the row, for onFocusItem. */
  index?: number;
};

const NEVER_PLAYED = new Set<string | undefined>(['MusicAlbum', 'Audio', 'Series']);

/** What is written on an item's tile, without what the caller sets. */
function useOwnTitle(item: BaseItemDto): string {
  const songId = item.Type === 'Audio' ? item.Id : null;
  const isSaved = useSavedId(songId) !== songId;
  if (item.Type === 'Episode' && item.SeriesName) return item.SeriesName;
  const name = item.Name ?? '';
  return isSaved ? savedName(name) : name;
}

// A list calls for its tiles again when it scrolls or grows; only those whose item changed are drawn.
export const Tile = memo(function Tile({
  item,
  width,
  shape = shapeFor(item),
  onPress,
  onLongPress,
  title: givenTitle,
  subtitle,
  showProgress = true,
  titleOnArt = false,
  artOnly = false,
  preferredFocus,
  onFocusItem,
  index = 0,
}: TileProps) {
  const ownTitle = useOwnTitle(item);
  const download = useDownloadStatus(item.Id, item.PartCount);
  const songMark = useSongMark(item.Type === 'Audio' ? item.Id : null);

  const title = givenTitle ?? ownTitle;
  const meta = subtitle !== undefined ? subtitle : item.Type === 'Episode' ? item.Name : subtitleFor(item);
  const remaining = remainingLabel(item);
  const fraction = showProgress ? playedFraction(item) : null;
  const played = !!item.UserData?.Played && !NEVER_PLAYED.has(item.Type);
  const unplayed = item.Type === 'Series' ? (item.UserData?.UnplayedItemCount ?? 0) : 0;
  const hasBar = fraction !== null && !titleOnArt;
  const hasCaption = !titleOnArt && !artOnly;

  const menuKey = menuKeyFor(item);
  const isCircle = shape === 'circle';
  const artHeight = width / tileAspect(shape);
  const ownRadius = shape === 'square' ? radius.sm : radius.md;
  const corner = isCircle ? width / 2 : tvTileRadius(ownRadius);

  // Wide pictures mostly bear the title: beneath another title, the plain one is better.
  const withoutLetters = titleOnArt && !!item.BackdropImageTags?.length;
  const art = (
    <>
      <ItemImage
        item={item}
        variant={withoutLetters ? 'backdrop' : SHAPES[shape].variant}
        width={width}
        aspectRatio={tileAspect(shape)}
        rounded={corner}
        circle={isCircle}
        hideArtTitle={titleOnArt || hasBar}
      />
      {titleOnArt && (
        <TitleOnArt title={title} meta={joined(meta, remaining)} fraction={fraction} radius={corner} />
      )}
      {hasBar && <ProgressBar fraction={fraction} />}
      <TileBadge
        item={item}
        songMark={songMark}
        download={download}
        played={played}
        unplayed={unplayed}
        radius={corner}
      />
    </>
  );

  return (
    <Touchable
      kind={isCircle ? 'plain' : 'tile'}
      single
      radius={corner}
      ring={!isCircle && !(isTV && hasCaption)}
      firstFocus={preferredFocus}
      accessibilityRole="button"
      accessibilityLabel={[
        title,
        meta,
        songMark !== 'none' && songMark,
        hasBar && remaining !== meta && remaining,
        played && 'played',
        downloadLabel(download),
      ]
        .filter(Boolean)
        .join(', ')}
      onPress={() => {
        if (isTV && songMark !== 'none') openOver('now-playing');
        else onPress(item);
      }}
      onLongPress={onLongPress && (() => onLongPress(item))}
      onFocus={() => {
        menuKey?.onFocus();
        onFocusItem?.(item, index);
      }}
      onBlur={() => {
        menuKey?.onBlur();
        tvFocusRest.drop(item.Id ?? item);
      }}
      style={{ width }}
    >
      {isCircle ? (
        (state) => (
          <>
            <CircleFocus state={state} width={width}>
              {art}
            </CircleFocus>
            {hasCaption && (
              <CircleCaption
                title={title}
                meta={meta}
                lines={titleLines()}
                width={width}
                focused={state.focused}
              />
            )}
          </>
        )
      ) : (
        <>
          {hasCaption && <TileFocusFill artHeight={artHeight} radius={ownRadius} />}
          <View>
            {art}
            {hasCaption && <TvArtRing radius={corner} />}
          </View>
          {hasCaption && <TileCaption title={title} sub={meta} lines={titleLines()} />}
        </>
      )}
    </Touchable>
  );
});
