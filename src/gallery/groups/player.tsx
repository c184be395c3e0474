/*
 * Collects the parts of the video player on one page: buttons, subtitles, seek bars, next-up
 * cards, the options sheet and a small working player. Buttons, Sheets and Subtitles use fixed
 * data and always show. The rest needs a film, which OfServer fetches once there is a session and
 * hands to SeekBars, Cards and Playing. Of these only Playing drives the real video session and
 * reads the playback store; the others keep their state to themselves.
 */
import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { LinearGradient } from 'expo-linear-gradient';
import { type ReactNode, useState } from 'react';
import { View } from 'react-native';
import { useImageServer, useSession } from '@/accounts/session';
import { useItem, useLibrary } from '@/api/hooks';
import { ticksToSeconds } from '@/api/ticks';
import { chaptersOf } from '@/playback/chapters';
import { usePlayerStore } from '@/playback/store';
import { pickTrickplay } from '@/playback/trickplay';
import { MiniPlayer } from '@/player/miniPlayer';
import { NextUpCard } from '@/player/nextUpCard';
import { PlayerSheet } from '@/player/playerSheet';
import { PlayerAction, RoundButton } from '@/player/roundButton';
import { PlayerScrubber, Scrubber } from '@/player/scrubber';
import { SkipPill } from '@/player/skipPill';
import { SubtitleLines, SubtitleOverlay } from '@/player/subtitleOverlay';
import { c, player, playerTvModern, pt } from '@/player/tokens';
import { VolumeButton, VolumeSlider } from '@/player/volumeControl';
import { isTV } from '@/theme/flags';
import { TYPE_SCALE } from '@/theme/text';
import { darkTheme, ThemeContext } from '@/theme/theme';
import { iconSize, mediaColors, spacing } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Button } from '@/ui/button';
import { videoSession } from '@/video/session';
import {
  DEFAULT_SUBTITLE_APPEARANCE,
  SUBTITLE_BACKGROUND_OPTIONS,
  SUBTITLE_SIZE_OPTIONS,
} from '@/video/subtitleAppearance';
import { VideoSurface } from '@/video/videoSurface';
import { Line, Section } from '../parts';

const nothing = () => {};
const GUTTER = isTV ? spacing.xl : spacing.sm;

/** What stands over a picture, on one like it. */
function Picture({ children }: { children: ReactNode }) {
  // The parts inside are made to lie over video, so they get the dark theme whatever the app's
  // theme is.
  return (
    <LinearGradient
      colors={player.subtitlePreview}
      style={{ gap: spacing.xl, paddingVertical: spacing.xl, paddingHorizontal: GUTTER }}
    >
      <ThemeContext value={darkTheme}>{children}</ThemeContext>
    </LinearGradient>
  );
}

/**
 * Picked once when the module loads. The modern TV look measures in u() and every other look in
 * pt() or ready-made player sizes; Buttons reads the same four names in both cases.
 */
const SIZES = isTvModern
  ? { play: u(playerTvModern.playBox), playGlyph: u(playerTvModern.playGlyph), skip: u(96), skipGlyph: u(52) }
  : {
      play: player.playSize,
      playGlyph: pt(iconSize.xxl),
      skip: player.skipSize,
      skipGlyph: pt(iconSize.xl),
    };

/**
 * `c` comes from the player's tokens here, not from useTheme as in the other groups, so these
 * colours don't follow the app's theme.
 */
function Buttons() {
  // The labelled actions exist only in the modern TV look, and the volume controls only off TV.
  return (
    <Section title="Buttons, skip pill, volume">
      <Picture>
        <Line>
          <RoundButton
            icon="gobackward.10"
            label="Back"
            size={SIZES.skip}
            glyph={SIZES.skipGlyph}
            onPress={nothing}
          />
          <RoundButton
            icon="play.fill"
            label="Play"
            size={SIZES.play}
            glyph={SIZES.playGlyph}
            haptic
            onPress={nothing}
          />
          <RoundButton
            icon="xmark"
            label="Close"
            size={player.closeSize}
            glyph={pt(iconSize.sm)}
            onPress={nothing}
          />
          <RoundButton
            icon="ellipsis"
            label="More"
            size={pt(36)}
            glyph={pt(iconSize.md)}
            glass={false}
            onPress={nothing}
          />
        </Line>
        {isTvModern && (
          <Line>
            <PlayerAction icon="captions.bubble" label="Audio & subtitles" onPress={nothing} />
            <PlayerAction variant="primary" label="Try Again" onPress={nothing} />
          </Line>
        )}
        <Line>
          <SkipPill label="Skip Intro" onPress={nothing} />
        </Line>
        {!isTV && (
          <Line>
            <VolumeButton color={c.textOnMedia} glyph={iconSize.md} size={36} />
            <VolumeSlider colors={{ tint: c.textOnMedia, track: player.trackColor }} width={96} />
          </Line>
        )}
      </Picture>
    </Section>
  );
}

/**
 * Every text size is paired with every background, so the number of samples is the product of both
 * option lists. The other settings stay at their defaults.
 */
function Subtitles() {
  // The second entry has a line break of its own, so the background can be judged both between
  // entries and within one. Size and background are written into the text to tell the samples
  // apart.
  return (
    <Section title="SubtitleLines">
      <Picture>
        {SUBTITLE_SIZE_OPTIONS.map(({ value: size }) =>
          SUBTITLE_BACKGROUND_OPTIONS.map(({ value: background }) => (
            <SubtitleLines
              key={`${size}.${background}`}
              lines={[
                `The tide comes in, ${size}`,
                `and it leaves no ${background}\non either side of the wall.`,
              ]}
              appearance={{ ...DEFAULT_SUBTITLE_APPEARANCE, size, background }}
              typeScale={TYPE_SCALE}
            />
          )),
        )}
      </Picture>
    </Section>
  );
}

/**
 * Four seek bars over one film, sharing one position: a seek on any of them moves them all.
 */
function SeekBars({ item }: { item: BaseItemDto }) {
  const server = useImageServer();
  const duration = ticksToSeconds(item.RunTimeTicks);
  // The start value is read on the first render only, which works because OfServer mounts this
  // after the film has loaded. A film of 6000 s starts at 2000 s.
  const [position, setPosition] = useState(duration / 3);
  const itemId = item.Id ?? '';
  // Everything the four bars have in common. The buffered part is set 600 s ahead of the position,
  // so at 2000 s it reaches 2600 s.
  const bar = {
    position,
    duration,
    buffered: position + 600,
    playing: false,
    chapters: chaptersOf(item.Chapters, duration),
    trickplay: pickTrickplay(item.Trickplay, itemId),
    server,
    itemId,
    gutter: GUTTER,
    onSeek: setPosition,
    onScrubbing: nothing,
  };
  // Props after the spread replace the shared ones, so the last bar loses chapters and trickplay.
  // `tvTarget` acts out a remote: half of the film, its very end, and 40 s. The empty views leave
  // height above the second and third bar.
  return (
    <Section title="Scrubber: at rest; moved by a remote; at the end; without pictures and chapters">
      <Picture>
        <Scrubber {...bar} />
        <View style={{ height: isTvModern ? u(270) : pt(120) }} />
        <Scrubber {...bar} tvTarget={duration / 2} />
        <View style={{ height: isTvModern ? u(270) : pt(120) }} />
        <Scrubber {...bar} tvTarget={duration} />
        <Scrubber {...bar} chapters={[]} trickplay={null} tvTarget={40} />
      </Picture>
    </Section>
  );
}

/**
 * Shows one next-up card that counts down and two that stand still.
 */
function Cards({ item }: { item: BaseItemDto }) {
  const [round, setRound] = useState(0);
  // Cancelling raises `round`, which is the first card's key, so React mounts that card afresh and
  // its countdown starts over. The other two share the handler, so cancelling them restarts the
  // first card as well.
  const card = { next: item, paused: false, onPlay: nothing, onCancel: () => setRound(round + 1) };
  // `paused` on the second card must come after the spread, which holds paused: false and would
  // otherwise win.
  return (
    <Section title="NextUpCard: counting; paused; without autoplay">
      <Picture>
        <Line>
          <NextUpCard key={round} {...card} autoplay />
          <NextUpCard {...card} autoplay paused />
          <NextUpCard {...card} autoplay={false} />
        </Line>
      </Picture>
    </Section>
  );
}

/**
 * A real player in small: the buttons act on the video session, and what they cause comes back
 * through the playback store.
 */
function Playing({ item }: { item: BaseItemDto }) {
  // Picks single fields from the store, so that changes to other fields don't render this section
  // again.
  const now = usePlayerStore((state) => state.now);
  const playing = usePlayerStore((state) => state.playing);
  const server = useImageServer();
  // The video session that plays, not the account session that useSession returns elsewhere on
  // this page.
  const session = videoSession();
  // Subtitle buttons and the scrubber depend on `now`, so they appear only while something is
  // loaded. The video surface is placed absolutely and comes first, so subtitles and scrubber are
  // drawn over it; flex-end puts the scrubber at the bottom. `void` marks promises that are not
  // waited for.
  return (
    <Section title="What plays">
      <Line>
        <Button
          variant="smallTonal"
          title="Play"
          onPress={() => void session.play({ item, startPositionTicks: 0 })}
        />
        <Button variant="smallTonal" title="Pause" onPress={() => session.togglePlay()} />
        {now?.plan.subtitles.map(({ index, label }) => (
          <Button
            key={index}
            variant="smallTonal"
            title={label}
            onPress={() => void session.selectSubtitle(index)}
          />
        ))}
        <Button variant="smallTonal" title="Stop" onPress={() => void session.stop()} />
      </Line>
      <View
        style={{
          aspectRatio: 16 / 9,
          justifyContent: 'flex-end',
          padding: spacing.xl,
          backgroundColor: mediaColors.black,
        }}
      >
        <VideoSurface fit="contain" style={{ position: 'absolute', top: 0, right: 0, bottom: 0, left: 0 }} />
        <SubtitleOverlay bottom={pt(80)} />
        {now && (
          <PlayerScrubber
            playing={playing}
            chapters={now.chapters}
            trickplay={now.trickplay}
            server={server}
            itemId={now.item.Id ?? ''}
            mediaSourceId={now.plan.mediaSourceId}
            gutter={spacing.xl}
            onSeek={(seconds) => session.seekTo(seconds)}
            onScrubbing={nothing}
          />
        )}
      </View>
      <MiniPlayer />
    </Section>
  );
}

/**
 * Opens the options sheet with long, short and empty sections.
 */
function Sheets() {
  const [open, setOpen] = useState(false);
  const [audio, setAudio] = useState('English');
  // The label is key and choice in one, so labels must differ across sections. Audio and chapter
  // rows share a single choice: pressing "Chapter 3" selects it and clears "English".
  const row = (label: string, detail?: string) => ({
    key: label,
    label,
    detail,
    selected: label === audio,
    onPress: () => setAudio(label),
  });
  // Choosing a row leaves the sheet open; only onClose shuts it. The twenty chapters make the list
  // long, the subtitles section has no rows and gives a text for that, and the last section has an
  // empty title and one destructive row.
  return (
    <Section title="PlayerSheet">
      <Line>
        <Button variant="tonal" title="Audio & Subtitles" onPress={() => setOpen(true)} />
      </Line>
      <PlayerSheet
        visible={open}
        title="Audio & Subtitles"
        info={[{ key: 'playing', label: 'Playing: 1080p · 8 Mbps', detail: 'H.264 · Direct play' }]}
        sections={[
          { title: 'Audio', rows: [row('English', '5.1 · AC-3'), row('German', 'Stereo · AAC')] },
          { title: 'Subtitles', rows: [], empty: 'No subtitles' },
          { title: 'Chapters', rows: Array.from({ length: 20 }, (_, at) => row(`Chapter ${at + 1}`)) },
          {
            title: '',
            rows: [
              { key: 'stop', label: 'Stop playback', icon: 'xmark', destructive: true, onPress: nothing },
            ],
          },
        ]}
        onClose={() => setOpen(false)}
      />
    </Section>
  );
}

/** With a film of the signed-in server. */
function OfServer() {
  // Sorted by name, so the same film comes up each time as long as the library stays the same.
  const { data } = useLibrary({
    parentId: '',
    includeItemTypes: ['Movie'],
    sortBy: 'SortName',
    sortOrder: 'Ascending',
    played: '',
    favorites: false,
    genres: [],
    years: [],
  });
  // The list supplies just the id, which is undefined until its first page is there; the film
  // itself, with chapters and trickplay, is taken from this second query.
  const { data: item } = useItem(data?.pages[0]?.items[0]?.Id);
  // Covers loading as well as a library without films: the three sections stay away, and none of
  // them has to deal with a missing item.
  if (!item) return null;
  return (
    <>
      <SeekBars item={item} />
      <Cards item={item} />
      <Playing item={item} />
    </>
  );
}

/**
 * OfServer is mounted only with a session, so no film is asked for when signed out.
 */
export function Player() {
  const session = useSession();
  return (
    <>
      <Buttons />
      {session && <OfServer />}
      <Sheets />
      <Subtitles />
    </>
  );
}
