import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { StyleSheet, Text, View } from 'react-native';
import { useSession } from '@/accounts/session';
import { useLike } from '@/actions/like';
import { artistLine } from '@/audio/slimItem';
import { useAudioStore } from '@/audio/store';
import { RoundButton } from '@/player/roundButton';
import { c } from '@/player/tokens';
import { font, scriptStyle, TITLE_GROWTH } from '@/theme/text';
import { radius, spacing, type } from '@/theme/tokens';
import { ItemImage } from '@/ui/itemImage';
import { Touchable } from '@/ui/touchable';
import { useGoToItem } from './leaving';
import { openSheet } from './screen';

/** The first artist that has a page. */
export function artistOf({ ArtistItems, AlbumArtists }: BaseItemDto) {
  const { Id, Name } = ArtistItems?.[0] ?? AlbumArtists?.[0] ?? {};
  return Id ? ({ Id, Name, Type: 'MusicArtist' } as const) : null;
}

const useAlbumName = ({ Album }: BaseItemDto) => useAudioStore(({ queue }) => Album || queue.source?.name);

/** The song's name and artists, with its heart and its menu. */
export function TitleRow({ item, low }: { item: BaseItemDto; low: boolean }) {
  const artists = artistLine(item);
  const album = useAlbumName(item);
  const artist = artistOf(item);
  const goTo = useGoToItem();
  const hasAccount = useSession() !== null;
  const second = artists || album;
  return (
    <View style={[styles.row, low ? styles.low : styles.high]}>
      <View style={styles.texts}>
        <Text
          accessibilityRole="header"
          numberOfLines={low ? 1 : 2}
          maxFontSizeMultiplier={TITLE_GROWTH}
          style={[styles.name, scriptStyle(item.Name, styles.name, true)]}
        >
          {item.Name}
        </Text>
        {artists && artist && hasAccount ? (
          <Touchable
            radius={radius.xs}
            accessibilityRole="link"
            accessibilityLabel={`Artist: ${artists}`}
            onPress={() => goTo(artist)}
            containerStyle={styles.link}
          >
            <Text
              numberOfLines={1}
              maxFontSizeMultiplier={TITLE_GROWTH}
              style={[styles.second, scriptStyle(artists, styles.second, true)]}
            >
              {artists}
            </Text>
          </Touchable>
        ) : (
          !!second && (
            <Text
              numberOfLines={1}
              maxFontSizeMultiplier={TITLE_GROWTH}
              style={[styles.second, scriptStyle(second, styles.second, true)]}
            >
              {second}
            </Text>
          )
        )}
      </View>
      {hasAccount && <LikeButton item={item} />}
      <RoundButton icon="ellipsis" label="More" size={36} glyph={18} onPress={() => openSheet('more')} />
    </View>
  );
}

/** In place of cover and titles while a panel needs the room. */
export function CompactRow({ item }: { item: BaseItemDto }) {
  const album = useAlbumName(item);
  const second = artistLine(item) || album;
  const hasAccount = useSession() !== null;
  return (
    <View style={[styles.row, styles.compact]}>
      <ItemImage item={item} variant="square" width={56} aspectRatio={1} rounded={radius.sm} hideArtTitle />
      <View style={styles.texts}>
        <Text numberOfLines={1} style={[styles.smallName, scriptStyle(item.Name, styles.smallName, true)]}>
          {item.Name}
        </Text>
        {!!second && (
          <Text numberOfLines={1} style={[styles.smallSecond, scriptStyle(second, styles.smallSecond, true)]}>
            {second}
          </Text>
        )}
      </View>
      {hasAccount && <LikeButton item={item} />}
    </View>
  );
}

function LikeButton({ item }: { item: BaseItemDto }) {
  const { liked, toggle } = useLike(item);
  return (
    <RoundButton
      icon={liked ? 'heart.fill' : 'heart'}
      label={liked ? 'Unlike' : 'Like'}
      size={36}
      glyph={18}
      haptic
      onPress={toggle}
    />
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  high: { paddingTop: spacing.lg, paddingBottom: spacing.md },
  low: { paddingVertical: spacing.xs },
  compact: { gap: spacing.md, paddingTop: spacing.md },
  texts: { flex: 1 },
  name: { ...font(type.title2), color: c.textOnMedia },
  // Only the name itself is the link.
  link: { alignSelf: 'flex-start', maxWidth: '100%' },
  second: { ...font(type.title3), fontWeight: '400', color: 'rgba(255,255,255,0.70)' },
  smallName: { ...font(type.headline), color: c.textOnMedia },
  smallSecond: { ...font(type.subheadline), color: c.textOnMediaSecondary },
});
