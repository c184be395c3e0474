import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { router, Stack } from 'expo-router';
import { useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { findServer } from '@/accounts/book';
import { useAccounts } from '@/accounts/session';
import { confirmDestructive } from '@/actions/confirm';
import { useTabBottomPadding } from '@/browse/tabBar';
import { TrackRow } from '@/browse/trackRow';
import { downloads } from '@/downloader/downloads';
import { isContainer } from '@/downloader/items';
import { downloadedChildren } from '@/downloads/shelf';
import { useServerNames } from '@/home/serverNames';
import { player } from '@/playback/player';
import { switchAccount } from '@/servers/accountFlows';
import { useLayout } from '@/theme/layout';
import { font, scaled, scriptStyle } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { radius, sizes, spacing, type } from '@/theme/tokens';
import { Button } from '@/ui/button';
import { joined } from '@/ui/format';
import { shapeFor } from '@/ui/imageRules';
import { ItemImage } from '@/ui/itemImage';

type OtherServerDownload = { serverId: string; item: BaseItemDto };

/** The page of something saved from another server than the one signed in to, which knows nothing of it. */
export function OtherServerDownloadDetail({ serverId, item }: OtherServerDownload) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const { gutter } = useLayout();
  const paddingBottom = useTabBottomPadding();
  const serverName = useServerNames()(serverId);
  const user = findServer(useAccounts(), serverId)?.users[0];
  const holds = isContainer(item);
  const [children] = useState(() => (holds && downloadedChildren(item.Id)) || []);
  const { Id = '', Name = '', Type, SeriesName, ProductionYear, AlbumArtist, Overview } = item;
  const isMusic = isMusicItem(item);

  const playFrom = (index: number) => {
    const child = children[index];
    if (!holds) player.play({ item });
    else if (child && isMusic) player.play({ item: child, list: children, index, context: item });
    else if (child) player.play({ item: child, queue: children.slice(index + 1) });
  };
  const remove = async () => {
    const confirmed = await confirmDestructive(
      `Delete ${Name || 'this download'}?`,
      'The download is removed from this device. Nothing changes on the server.',
      'Delete',
    );
    if (!confirmed || !Id) return;
    await (holds ? downloads.removeGroup(Id) : downloads.remove(Id));
    if (router.canGoBack()) router.back();
  };

  const meta = joined(Type === 'Episode' && SeriesName, ProductionYear, AlbumArtist);
  return (
    <>
      <Stack.Screen options={{ headerTransparent: false, headerStyle: { backgroundColor: c.bg } }} />
      <ScrollView contentContainerStyle={{ paddingBottom }}>
        <View style={[styles.column, { paddingHorizontal: gutter }]}>
          <Artwork item={item} />
          <View style={styles.titles}>
            <Text accessibilityRole="header" style={[styles.title, scriptStyle(Name, styles.title)]}>
              {Name}
            </Text>
            {!!meta && <Text style={styles.meta}>{meta}</Text>}
          </View>
          <Text style={styles.note}>
            {`Downloaded from ${serverName}. It plays from this device. Other actions need ${serverName}.`}
          </Text>
          <View style={styles.buttons}>
            <Button
              title="Play"
              icon="play.fill"
              disabled={holds && !children.length}
              onPress={() => playFrom(0)}
            />
            {user && (
              <Button
                variant="tonal"
                title={`Switch to ${serverName}`}
                icon="server.rack"
                onPress={() => switchAccount({ serverId, userId: user.userId })}
              />
            )}
            <Button variant="tonal" title="Delete download" icon="trash" onPress={() => void remove()} />
          </View>
          {!!Overview && (
            <Text style={[styles.overview, scriptStyle(Overview, styles.overview, true)]}>{Overview}</Text>
          )}
        </View>
        <View style={styles.children}>
          {children.map((child, index) => (
            <TrackRow
              key={child.Id}
              item={child}
              index={index}
              showArt={!isMusic}
              last={index === children.length - 1}
              onPress={() => playFrom(index)}
            />
          ))}
        </View>
      </ScrollView>
    </>
  );
}

const isMusicItem = ({ Type, MediaType }: BaseItemDto) =>
  Type === 'MusicAlbum' || Type === 'Playlist' || MediaType === 'Audio';

const FRAMES = {
  square: { variant: 'square', aspect: 1, width: 240 },
  wide: { variant: 'landscape', aspect: 16 / 9, width: 320 },
  poster: { variant: 'poster', aspect: 2 / 3, width: 200 },
} as const;

function frameFor(item: BaseItemDto) {
  if (isMusicItem(item)) return FRAMES.square;
  return shapeFor(item) === 'thumb' || (item.PrimaryImageAspectRatio ?? 0) > 1.2
    ? FRAMES.wide
    : FRAMES.poster;
}

function Artwork({ item }: { item: BaseItemDto }) {
  const { shadow } = useTheme();
  const { contentWidth, gutter } = useLayout();
  const { variant, aspect, width } = frameFor(item);
  const wanted = scaled(width);
  return (
    <View style={[shadow('raised'), { alignSelf: 'center', borderRadius: radius.lg }]}>
      <ItemImage
        item={item}
        variant={variant}
        width={Math.min(wanted, contentWidth - 2 * gutter)}
        aspectRatio={aspect}
        rounded={radius.lg}
      />
    </View>
  );
}

const makeStyles = createStyles(({ c }) => {
  const column = { width: '100%', maxWidth: scaled(sizes.readableWidth), alignSelf: 'center' } as const;
  return {
    column: { ...column, gap: spacing.xl, paddingTop: spacing.lg },
    titles: { gap: spacing.xs },
    title: { ...font(type.title2), color: c.text, textAlign: 'center' },
    meta: { ...font(type.subheadline), color: c.text2, textAlign: 'center' },
    note: {
      ...font(type.footnote),
      color: c.text2,
      padding: spacing.lg,
      borderRadius: radius.lg,
      backgroundColor: c.surface2,
    },
    buttons: { gap: spacing.md },
    overview: { ...font(type.body), color: c.text2 },
    children: { ...column, marginTop: spacing.lg },
  };
});
