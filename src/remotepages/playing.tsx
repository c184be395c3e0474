import type { BaseItemDto, SessionInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { refreshAfterPlayback } from '@/playback/staleLists';
import { isPlaying, progressAt, remoteCommands, seekTarget, seekToFraction } from '@/remote/controls';
import { mediaTypeOf, sessionName } from '@/remote/sessions';
import { titleLines, useLayout } from '@/theme/layout';
import { font, scaled } from '@/theme/text';
import { createStyles, type Theme, useStyles } from '@/theme/theme';
import { radius, sizes, spacing, type } from '@/theme/tokens';
import { Button } from '@/ui/button';
import { subtitleFor } from '@/ui/format';
import { ItemImage } from '@/ui/itemImage';
import { Control } from './control';
import { useRemoteActions } from './hooks';
import { ProgressBar } from './progressBar';
import type { ToldPlayer } from './told';
import { TrackButton } from './trackButton';

const TICK_MS = 500;

type PlayingProps = {
  item: BaseItemDto;
  told: ToldPlayer;
  artHeight: number;
  /** Of the page around the card, which is always dark. */
  pageTheme: Theme;
};

/** The title on another player, with what it can be told about it. */
export function Playing({ item, told, artHeight, pageTheme }: PlayingProps) {
  const styles = useStyles(makeStyles);
  const { playstate } = useRemoteActions();
  const { player, since, tell, leave } = told;
  const { playPause, seek, skip, stop, audio, subtitles } = remoteCommands(player);
  const id = player.Id ?? '';
  const paused = player.PlayState?.IsPaused === true;
  const line = subtitle(item);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each title, of which the server tells every other second
  useEffect(
    () => () => refreshAfterPlayback(mediaTypeOf(item) === 'Audio' ? 'Audio' : 'Video', item),
    [item.Id],
  );

  const seekTo = (ticks: number) => tell(playstate(id, 'Seek', ticks), { PositionTicks: ticks });
  const turn = (command: 'PreviousTrack' | 'NextTrack') => {
    leave();
    void playstate(id, command);
  };
  const step = (seconds: number) => {
    const { positionTicks, runtimeTicks } = progressAt(player, since, Date.now());
    void seekTo(seekTarget(positionTicks, seconds, runtimeTicks));
  };
  const back = (seconds: 10 | 30) => (
    <Control
      icon={`gobackward.${seconds}`}
      label={`Back ${seconds} seconds`}
      onPress={() => step(-seconds)}
    />
  );
  const forward = (seconds: 10 | 30) => (
    <Control
      icon={`goforward.${seconds}`}
      label={`Forward ${seconds} seconds`}
      onPress={() => step(seconds)}
    />
  );
  return (
    <>
      {artHeight > 0 && <Art item={item} maxHeight={artHeight} />}
      <View style={styles.titles}>
        <Text numberOfLines={2} style={styles.title}>
          {item.Name || 'Unknown item'}
        </Text>
        {!!line && (
          <Text numberOfLines={titleLines()} style={styles.subtitle}>
            {line}
          </Text>
        )}
      </View>
      <Progress
        player={player}
        since={since}
        canSeek={seek}
        onSeek={(fraction) => seekTo(seekToFraction(fraction, item.RunTimeTicks ?? 0))}
      />
      <View style={styles.controls}>
        {skip && <Control icon="backward.end.fill" label="Previous" onPress={() => turn('PreviousTrack')} />}
        {seek && back(30)}
        {seek && back(10)}
        {playPause && (
          <Control
            big
            icon={paused ? 'play.fill' : 'pause.fill'}
            label={paused ? 'Play' : 'Pause'}
            onPress={() => tell(playstate(id, paused ? 'Unpause' : 'Pause'), { IsPaused: !paused })}
          />
        )}
        {seek && forward(10)}
        {seek && forward(30)}
        {skip && <Control icon="forward.end.fill" label="Next" onPress={() => turn('NextTrack')} />}
      </View>
      <View style={styles.more}>
        {stop && (
          <Button
            title="Stop"
            icon="stop.fill"
            variant="smallTonal"
            accessibilityLabel={`Stop playback on ${sessionName(player)}`}
            onPress={() => playstate(id, 'Stop')}
          />
        )}
        {audio && <TrackButton type="Audio" item={item} told={told} sheetTheme={pageTheme} />}
        {subtitles && <TrackButton type="Subtitle" item={item} told={told} sheetTheme={pageTheme} />}
      </View>
    </>
  );
}

const subtitle = (item: BaseItemDto): string | null =>
  subtitleFor(item) ?? (item.Type === 'Audio' ? (item.Album ?? null) : null);

const ART_WIDTH = { Audio: 280, Video: 420 };

function Art({ item, maxHeight }: { item: BaseItemDto; maxHeight: number }) {
  const { contentWidth, gutter } = useLayout();
  const isAudio = mediaTypeOf(item) === 'Audio';
  const aspectRatio = isAudio ? 1 : 16 / 9;
  const room = Math.min(contentWidth, scaled(sizes.readableWidth)) - 2 * gutter - 2 * scaled(spacing.lg);
  return (
    <ItemImage
      item={item}
      variant={isAudio ? 'square' : 'landscape'}
      width={Math.min(room, scaled(isAudio ? ART_WIDTH.Audio : ART_WIDTH.Video), maxHeight * aspectRatio)}
      aspectRatio={aspectRatio}
      rounded={radius.lg}
      hideArtTitle
    />
  );
}

type ProgressProps = {
  player: SessionInfoDto;
  since: number;
  canSeek: boolean;
  onSeek: (fraction: number) => void;
};

/** By itself, since it moves twice a second. */
function Progress({ player, since, ...bar }: ProgressProps) {
  const styles = useStyles(makeStyles);
  const [now, setNow] = useState(Date.now);
  const runs = isPlaying(player);
  useEffect(() => {
    if (!runs) return;
    const timer = setInterval(() => setNow(Date.now()), TICK_MS);
    return () => clearInterval(timer);
  }, [runs]);
  return (
    <View style={styles.progress}>
      <ProgressBar {...bar} progress={progressAt(player, since, now)} />
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  titles: { alignItems: 'center', gap: spacing.xxs, maxWidth: '100%' },
  title: { ...font(type.title3), color: c.text, textAlign: 'center' },
  subtitle: { ...font(type.subheadline), color: c.textOnMediaSecondary, textAlign: 'center' },
  progress: { width: '100%', maxWidth: scaled(ART_WIDTH.Video) },
  controls: {
    alignSelf: 'stretch',
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    marginHorizontal: -scaled(spacing.sm),
  },
  more: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', gap: scaled(spacing.sm) },
}));
