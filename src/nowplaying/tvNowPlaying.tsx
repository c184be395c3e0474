import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useRef } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { artistLine } from '@/audio/slimItem';
import { useAudioStore } from '@/audio/store';
import { StatusBar } from '@/platform/colorScheme';
import { usePlayerStore } from '@/playback/store';
import { c } from '@/player/tokens';
import { useLayout } from '@/theme/layout';
import { font, scaled, scriptStyle } from '@/theme/text';
import { darkTheme, ThemeContext } from '@/theme/theme';
import { mediaColors, radius, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { focusView } from '@/tvfocus/engine';
import { TvFocusGuide } from '@/tvfocus/page';
import { useTvBack } from '@/tvfocus/remote';
import { ItemImage } from '@/ui/itemImage';
import { ToastHost } from '@/ui/toastHost';
import { ArtBackground } from './artBackground';
import { usePresence } from './leaving';
import { LyricsPanel } from './lyricsPanel';
import { QueuePanel } from './queuePanel';
import { setScreenState, useLyrics, useScreen, useShownPanel } from './screen';
import { Sheets } from './sheets';
import { TvActions, TvTransport } from './tvButtons';
import { TvProgress } from './tvProgress';

/** The full-screen player of music and audiobooks on a TV. */
export function TvNowPlaying() {
  usePresence();
  const item = usePlayerStore(({ now, picked, owner }) => (owner === 'audio' ? (now?.item ?? picked) : null));
  const queueButton = useRef<View>(null);
  const panel = useScreen((screen) => screen.panel);
  // What had the focus may go with the panel.
  const focusQueueButton = () => focusView(queueButton.current);
  useTvBack(panel !== 'none', () => {
    setScreenState({ panel: 'none' });
    if (panel === 'queue') focusQueueButton();
  });
  if (!item) return <View style={styles.screen} />;
  return (
    <ThemeContext value={darkTheme}>
      <StatusBar style="light" />
      <TvFocusGuide trapFocus autoFocus style={styles.screen}>
        <ArtBackground item={item} />
        <Body item={item} queueButton={queueButton} onFocusLost={focusQueueButton} />
        <ToastHost overlay />
      </TvFocusGuide>
      <Sheets item={item} />
    </ThemeContext>
  );
}

type BodyProps = {
  item: BaseItemDto;
  queueButton: React.RefObject<View | null>;
  onFocusLost: () => void;
};

function Body({ item, queueButton, onFocusLost }: BodyProps) {
  const { gutter, height } = useLayout();
  const source = useAudioStore(({ queue }) => queue.source?.name) || item.Album;
  const artists = artistLine(item);
  const from = source && `Playing from ${source}`;
  const size = isTvModern ? u(600) : Math.round(0.6 * height);
  const room = isTvModern
    ? { gap: u(96), paddingHorizontal: u(96) }
    : { gap: gutter, paddingHorizontal: 1.5 * gutter };
  return (
    <View style={[styles.body, room]}>
      <TvFocusGuide autoFocus style={{ width: size, height: size }}>
        <Side item={item} size={size} onFocusLost={onFocusLost} />
      </TvFocusGuide>
      <View style={styles.column}>
        {!!from && (
          <Text numberOfLines={1} style={[styles.from, scriptStyle(from, styles.from, true)]}>
            {from}
          </Text>
        )}
        <Text
          accessibilityRole="header"
          numberOfLines={2}
          style={[styles.name, scriptStyle(item.Name, styles.name, true)]}
        >
          {item.Name}
        </Text>
        {!!artists && (
          <Text numberOfLines={1} style={[styles.artists, scriptStyle(artists, styles.artists, true)]}>
            {artists}
          </Text>
        )}
        <TvProgress />
        <TvTransport />
        <TvActions item={item} queueButton={queueButton} />
      </View>
    </View>
  );
}

/** The cover, or the panel that takes its place. */
function Side({ item, size, onFocusLost }: { item: BaseItemDto; size: number; onFocusLost: () => void }) {
  const panel = useShownPanel();
  const lyrics = useLyrics();
  if (panel === 'queue') return <QueuePanel toolbar={false} onFocusLost={onFocusLost} />;
  if (panel === 'lyrics' && lyrics) return <LyricsPanel lyrics={lyrics} />;
  return (
    <ItemImage
      item={item}
      variant="square"
      width={size}
      aspectRatio={1}
      rounded={isTvModern ? u(20) : radius.lg}
    />
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: mediaColors.black },
  body: { ...StyleSheet.absoluteFill, flexDirection: 'row', alignItems: 'center' },
  column: { flex: 1, gap: isTvModern ? u(8) : scaled(spacing.sm) },
  from: {
    ...(isTvModern
      ? { ...tvFont(tvm.type.eyebrow), color: tvm.color.onArt }
      : { ...font(type.footnote), letterSpacing: 1, color: c.textOnMediaSecondary }),
    textTransform: 'uppercase',
  },
  name: {
    ...(isTvModern ? { ...tvFont(tvm.type.hero), fontSize: u(64), lineHeight: u(72) } : font(type.title1)),
    color: c.textOnMedia,
  },
  artists: isTvModern
    ? { ...tvFont(tvm.type.menu), fontSize: u(36), lineHeight: u(44), color: c.textOnMediaSecondary }
    : { ...font(type.title3), fontWeight: '400', color: c.textOnMediaSecondary },
});
