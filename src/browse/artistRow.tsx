import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { font, scaled, scriptStyle } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { sizes, type } from '@/theme/tokens';
import { counted, joined } from '@/ui/format';
import { ItemImage } from '@/ui/itemImage';
import { ListRow } from './listRow';

export type ArtistRowProps = {
  item: BaseItemDto;
  onPress(item: BaseItemDto): void;
  onLongPress?(item: BaseItemDto): void;
  /** The last row of its list has no line under it. */
  last?: boolean;
};

const ART = scaled(56);

// A list calls for its rows again when it scrolls or grows; only those whose artist changed are drawn.
export const ArtistRow = memo(function ArtistRow({
  item,
  onPress,
  onLongPress,
  last = false,
}: ArtistRowProps) {
  const { c } = useTheme();
  const { AlbumCount, SongCount } = item;
  const counts = joined(AlbumCount && counted(AlbumCount, 'album'), SongCount && counted(SongCount, 'song'));
  return (
    <ListRow
      item={item}
      label={[item.Name, counts]}
      onPress={() => onPress(item)}
      onLongPress={onLongPress && (() => onLongPress(item))}
      minHeight={scaled(sizes.rowMedia)}
      lead={last ? undefined : ART}
    >
      <ItemImage item={item} variant="square" width={ART} aspectRatio={1} circle />
      <View style={styles.texts}>
        <Text numberOfLines={1} style={[styles.name, scriptStyle(item.Name, styles.name), { color: c.text }]}>
          {item.Name}
        </Text>
        {!!counts && (
          <Text numberOfLines={1} style={[styles.counts, { color: c.text2 }]}>
            {counts}
          </Text>
        )}
      </View>
    </ListRow>
  );
});

const styles = StyleSheet.create({
  texts: { flex: 1, gap: 2 },
  name: font(type.callout),
  counts: font(type.footnote),
});
