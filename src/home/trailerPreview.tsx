import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useIsFocused } from 'expo-router';
import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { StyleSheet } from 'react-native';
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { useImageServer } from '@/accounts/session';
import { setPreviewPause, useTvChrome } from '@/browse/billboard';
import { currentAppState, onAppState } from '@/platform/appState';
import { createVideoPlayer, setAudioPassthrough, type VideoPlayer, VideoView } from '@/platform/video';
import { mediaCapabilities } from '@/playback/deviceProfile';
import { usePlayerStore } from '@/playback/store';
import { useLite } from '@/settings/lite';
import { usePlaybackSettings } from '@/settings/playback';
import { previewBufferOptions } from '@/video/buffers';
import { previewPlayable, previewStart, previewUrl } from './previewRules';

/** The remote lies still for this long before a preview starts. */
const PREVIEW_DELAY_MS = 2000;
const PREVIEW_LENGTH_MS = 40_000;
const VOLUME = 0.8;
const FADE_IN_MS = 500;
const PAUSE_FADE_MS = 150;
const END_FADE_MS = 600;

const isAppActive = () => currentAppState() === 'active';

/** Nothing else plays, and Home is what the user looks at. */
function useQuiet(): boolean {
  const isWanted = usePlaybackSettings(({ previews }) => previews);
  const lite = useLite();
  const plays = usePlayerStore(({ now, playing }) => now !== null && playing);
  const menuOpen = useTvChrome((state) => state.menuOpen);
  const isFocused = useIsFocused();
  const isActive = useSyncExternalStore(onAppState, isAppActive, isAppActive);
  return isWanted && !lite && !plays && !menuOpen && isFocused && isActive;
}

/** Some way into the billboard's item, over its picture. */
export function BillboardPreview({ item }: { item: BaseItemDto }) {
  const isQuiet = useQuiet();
  const start = previewStart(item);
  if (!isQuiet || !item.Id || start === null || !previewPlayable(item, mediaCapabilities())) return null;
  return <ArmedPreview key={item.Id} itemId={item.Id} start={start} />;
}

type PreviewProps = { itemId: string; start: number };

/** Starts a preview after each spell in which the focus rested. */
function ArmedPreview(preview: PreviewProps) {
  const [spell, setSpell] = useState(0);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>;
    const wait = () => {
      clearTimeout(timer);
      timer = setTimeout(() => setSpell((last) => last + 1), PREVIEW_DELAY_MS);
    };
    wait();
    const unfollow = useTvChrome.subscribe(({ moves }, before) => {
      if (moves !== before.moves) wait();
    });
    return () => {
      clearTimeout(timer);
      unfollow();
    };
  }, []);
  return spell > 0 && <PreviewVideo key={spell} {...preview} />;
}

function startPreview(uri: string, start: number): VideoPlayer {
  const player = createVideoPlayer();
  // A receiver would play it as loud as a film.
  setAudioPassthrough(player, false);
  player.showNowPlayingNotification = false;
  player.bufferOptions = previewBufferOptions();
  // The music of another app gets quieter meanwhile, and isn't stopped.
  player.audioMixingMode = 'duckOthers';
  player.volume = VOLUME;
  player.replace({ uri });
  player.currentTime = start;
  player.play();
  return player;
}

function PreviewVideo({ itemId, start }: PreviewProps) {
  const server = useImageServer();
  const uri = server?.key ? previewUrl(server, itemId) : null;
  const [player, setPlayer] = useState<VideoPlayer | null>(null);
  const [isDone, setDone] = useState(false);
  const isPaused = useRef(false);
  const opacity = useSharedValue(0);
  const fade = useAnimatedStyle(() => ({ opacity: opacity.get() }));

  const [show] = useState(() => () => {
    if (!isPaused.current) opacity.set(withTiming(1, { duration: FADE_IN_MS }));
  });

  useEffect(() => {
    if (!uri) return;
    const started = startPreview(uri, start);
    const playing = started.addListener('playingChange', ({ isPlaying }) => isPlaying && show());
    const pause = (fadeMs: number) => {
      isPaused.current = true;
      opacity.set(withTiming(0, { duration: fadeMs }));
    };
    setPreviewPause(() => {
      started.pause();
      pause(PAUSE_FADE_MS);
    });
    let end = setTimeout(() => {
      pause(END_FADE_MS);
      end = setTimeout(() => {
        started.pause();
        setDone(true);
      }, END_FADE_MS + 50);
    }, PREVIEW_LENGTH_MS);
    setPlayer(started);
    return () => {
      clearTimeout(end);
      setPreviewPause(null);
      playing.remove();
      started.release();
    };
  }, [uri, start, show, opacity]);

  if (!player || isDone) return null;
  return (
    <Animated.View style={[StyleSheet.absoluteFill, styles.untouched, fade]}>
      <VideoView
        player={player}
        contentFit="cover"
        surfaceType="textureView"
        onFirstFrameRender={show}
        style={StyleSheet.absoluteFill}
        pointerEvents="none"
      />
    </Animated.View>
  );
}

const styles = StyleSheet.create({ untouched: { pointerEvents: 'none' } });
