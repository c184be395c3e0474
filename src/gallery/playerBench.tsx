/*
 * Plays titles on a bare page: the video surface, the player's state as JSON, a line of buttons
 * for each title and the controls. Commands go out through the video session, or through `player`
 * for the Watch button. Their effect comes back through the player store, which the facts and the
 * controls read; no playback state is kept here.
 */
import { ScrollView, Text, View } from 'react-native';
import { useItem } from '@/api/hooks';
import { usePageParams } from '@/navigation/params';
import { playingVideo, transcodeReasonText, videoSummary } from '@/playback/labels';
import { player } from '@/playback/player';
import { usePlayerStore } from '@/playback/store';
import { font } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';
import { Button } from '@/ui/button';
import { videoSession } from '@/video/session';
import { VideoSurface } from '@/video/videoSurface';
import { cuesAt } from '@/video/webvtt';
import { Line } from './parts';

/** The video session without the player's screen: `?ids=` names the titles to play. */
export default function PlayerBench() {
  const { c } = useTheme();
  // The ids are split at commas and not trimmed, so `a,b` gives two titles, each of which loads
  // its own item.
  const { ids = '' } = usePageParams<{ ids?: string }>();
  return (
    <ScrollView
      style={{ backgroundColor: c.bg }}
      contentContainerStyle={{ padding: spacing.lg, gap: spacing.md }}
    >
      <VideoSurface fit="contain" style={{ width: '100%', aspectRatio: 16 / 9, backgroundColor: 'black' }} />
      <Facts />
      {ids.split(',').map((id) => (
        <Title key={id} id={id} />
      ))}
      <Controls />
    </ScrollView>
  );
}

function Title({ id }: { id: string }) {
  const item = useItem(id).data;
  if (!item) return null;
  // Play leaves the start position undefined, while Restart passes 0 explicitly. The buttons wrap
  // this in arrow functions, since a press handler given directly would receive the press event as
  // its position.
  const play = (startPositionTicks?: number) => void videoSession().play({ item, startPositionTicks });
  return (
    <Line>
      <Button variant="small" title={`Play ${item.Name}`} onPress={() => play()} />
      <Button variant="smallTonal" title={`Restart ${item.Name}`} onPress={() => play(0)} />
      <Button
        variant="smallTonal"
        title={`Watch ${item.Name}`}
        onPress={() => player.play({ item, startPositionTicks: 0 })}
      />
    </Line>
  );
}

function Facts() {
  const { c } = useTheme();
  // Reads the whole store, so this text renders again with each change, including the position.
  const state = usePlayerStore();
  const { now, cues, position } = state;
  const plan = now?.plan;
  // Stays undefined until there is a plan, so the method and tracks are read only when they exist.
  const video = plan && playingVideo(state.video, plan.playMethod, plan.original, plan.target);
  // JSON.stringify leaves out keys that are undefined, so item, method and tracks are missing from
  // the text, not null, while nothing plays. The position is rounded down, 12.9 to 12, so that
  // part changes once a second at normal speed.
  const facts = {
    status: state.status,
    error: state.error,
    playing: state.playing,
    position: Math.floor(position),
    duration: Math.round(state.duration),
    rate: state.rate,
    item: now?.item.Name,
    next: now?.next?.Name,
    method: plan?.playMethod,
    audio: plan?.audioIndex,
    subtitle: plan?.subtitleIndex,
    burned: plan?.burnedSubtitle,
    picture: video && videoSummary(video),
    reasons: plan?.target && transcodeReasonText(plan.target.reasons),
    segments: now?.segments.map(({ label }) => label),
    cue: cues && cuesAt(cues, position),
  };
  return (
    <Text testID="facts" style={[font(type.footnote), { color: c.text2 }]}>
      {JSON.stringify(facts)}
    </Text>
  );
}

function Controls() {
  // Selects `now` alone, so the buttons don't render again each time the position moves.
  const now = usePlayerStore((state) => state.now);
  const session = videoSession();
  // The title is also the key, which the mapped audio and subtitle buttons need; the index in
  // their titles keeps tracks with equal labels apart. `void` drops whatever the session call
  // returns.
  const button = (title: string, onPress: () => unknown) => (
    <Button key={title} variant="smallTonal" title={title} onPress={() => void onPress()} />
  );
  // 'Near the end' turns ticks into seconds and stops 15 short: 6,000,000,000 ticks are 600
  // seconds, so it seeks to 585. Tracks are chosen by the index in the plan, not by their place in
  // the list, and null stands for automatic quality or no subtitles.
  return (
    <View style={{ gap: spacing.md }}>
      <Line>
        {button('Pause or play', () => session.togglePlay())}
        {button('Back 10', () => session.skip(-10))}
        {button('Forward 60', () => session.skip(60))}
        {button('Near the end', () => session.seekTo((now?.item.RunTimeTicks ?? 0) / 1e7 - 15))}
        {button('Double speed', () => session.setRate(2))}
        {button('Next', () => session.playNext())}
        {button('Retry', () => session.retry())}
        {button('Stop', () => session.stop())}
      </Line>
      <Line>
        {button('4 Mbps', () => session.setQuality(4_000_000))}
        {button('Automatic', () => session.setQuality(null))}
        {now?.plan.audio.map(({ index, label }) =>
          button(`Audio ${index}: ${label}`, () => session.selectAudio(index)),
        )}
        {button('No subtitles', () => session.selectSubtitle(null))}
        {now?.plan.subtitles.map(({ index, label }) =>
          button(`Subtitle ${index}: ${label}`, () => session.selectSubtitle(index)),
        )}
      </Line>
    </View>
  );
}
