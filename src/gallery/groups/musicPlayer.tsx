/*
 * Shows the lyrics panel and the queue rows of the music player without playing a song. The
 * buttons write a position straight into the shared playback store, and three lyrics samples cover
 * timed, right-to-left and untimed text. The rows get made-up queue entries and handlers that do
 * nothing.
 */
import { LinearGradient } from 'expo-linear-gradient';
import type { ReactNode } from 'react';
import type { Lyrics } from '@/audio/lyrics';
import type { QueueEntry } from '@/audio/queue';
import { LyricsPanel } from '@/nowplaying/lyricsPanel';
import { CurrentRow, QueueRow } from '@/nowplaying/queueRow';
import { setPlayerState } from '@/playback/store';
import { player } from '@/player/tokens';
import { scaled } from '@/theme/text';
import { darkTheme, ThemeContext } from '@/theme/theme';
import { spacing } from '@/theme/tokens';
import { Button } from '@/ui/button';
import { Line, Section } from '../parts';

/** `every`: seconds from line to line; null for a text without times. */
const lyrics = (every: number | null, ...texts: string[]): Lyrics => ({
  synced: every !== null,
  lines: texts.map((text, at) => ({ text, start: every && at * every })),
});

/**
 * Lines start at 0, 4, 8 and 12 seconds. The empty one at 8 stands for a pause in the singing.
 */
const SUNG = lyrics(
  4,
  'Count the windows, count the feathers',
  'Falling slowly through the air',
  '',
  'Nobody is listening but me',
);
/**
 * Ends in a Latin-script line, so both writing directions meet in one text.
 */
const ARABIC = lyrics(4, 'يا ليل يا عين', 'نسم علينا الهوا من مفرق الوادي', 'Habibi, come home');
/**
 * With null for `every`, synced is false and each start is null too, because `every && at * every`
 * stops at the null.
 */
const PLAIN = lyrics(null, 'There is a train that never calls', '', 'and a road that walks you home');

/** As in the player, over a cover. */
function Ground({ height, children }: { height?: number; children: ReactNode }) {
  // Without a height the gradient grows with its children. The dark theme is set here, so the
  // contents keep it even when the app is light.
  return (
    <LinearGradient colors={player.subtitlePreview} style={{ height, paddingHorizontal: scaled(spacing.lg) }}>
      <ThemeContext value={darkTheme}>{children}</ThemeContext>
    </LinearGradient>
  );
}

/**
 * Zero also means not playing: play(0) goes back to the beginning and halts, while play(5) lands
 * in the second line of the timed samples. The store is the app's own, so the state set here
 * outlives this page.
 */
const play = (position: number) => setPlayerState({ position, playing: position > 0, status: 'ready' });

/**
 * The name doubles as key and item id, so entries shown together need different names.
 */
const entry = (Name: string, Artists: string[]): QueueEntry => ({
  key: Name,
  item: { Id: Name, Name, Type: 'Audio', Artists },
  user: false,
});
const nothing = () => {};
/**
 * Spread before `entry` and `selected`, which each row sets for itself.
 */
const control = { actions: [], onAction: nothing, onPress: nothing, onFocus: nothing, onBlur: nothing };

export function MusicPlayer() {
  return (
    <>
      <Section title="LyricsPanel: with times, from right to left, without times">
        <Line>
          <Button variant="smallTonal" title="From 1 s" onPress={() => play(1)} />
          <Button variant="smallTonal" title="From 5 s" onPress={() => play(5)} />
          <Button variant="smallTonal" title="Begin" onPress={() => play(0)} />
        </Line>
        {[SUNG, ARABIC, PLAIN].map((one) => (
          <Ground key={one.lines[0]?.text} height={scaled(220)}>
            <LyricsPanel lyrics={one} />
          </Ground>
        ))}
      </Section>
      <Section title="Rows of the queue: the song that plays, one to come, the keyboard's choice">
        <Ground>
          <CurrentRow entry={entry('Harbour', ['The Night Ferry'])} />
          <QueueRow {...control} entry={entry('Echo, Please', ['The Night Ferry', 'Ada'])} selected={false} />
          <QueueRow {...control} entry={entry('A Song Without Anyone', [])} selected />
        </Ground>
      </Section>
    </>
  );
}
