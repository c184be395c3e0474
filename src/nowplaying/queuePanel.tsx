import { useEffect, useRef, useState } from 'react';
import { type LayoutChangeEvent, type NativeScrollEvent, StyleSheet, Text, View } from 'react-native';
import { type QueueSections, queueSections } from '@/audio/queue';
import { audioSession } from '@/audio/session';
import { audioState, useAudioStore } from '@/audio/store';
import { useQueueLocked } from '@/playback/groupGates';
import { PlayerSheet } from '@/player/playerSheet';
import { c } from '@/player/tokens';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { spacing, type } from '@/theme/tokens';
import { tv, tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvScrollView } from '@/tvfocus/scroll';
import { reorderMoves } from '@/ui/reorderRules';
import { QueueList, type RowFocus, type Seen } from './queueList';
import { CurrentRow, QUEUE_ROW_HEIGHT, ROW_INSET } from './queueRow';
import { QueueToolbar } from './queueToolbar';

/** Of the chosen list and radio's songs together; what the user queued shows whole. */
const MAX_ROWS = 150;

type QueuePanelProps = {
  selected?: string | null;
  /** A finger takes the choice back from the keyboard. */
  onPick?: () => void;
  toolbar?: boolean;
  /** On a TV: the row that had the focus was the last one. */
  onFocusLost?: () => void;
};

const nothing = () => {};

/** What plays, what comes next, and the means to change it. */
export function QueuePanel({
  selected = null,
  onPick = nothing,
  toolbar = true,
  onFocusLost = nothing,
}: QueuePanelProps) {
  const queue = useAudioStore((state) => state.queue);
  const { current, upNext, rest, autoplay } = queueSections(queue);
  const lock = useQueueLocked();
  const [menu, setMenu] = useState<string | null>(null);
  const { seen, ...scrolling } = useSeen();
  const focus = useRowFocus(
    [...upNext, ...rest, ...autoplay].map(({ entry }) => entry.key),
    onFocusLost,
  );

  const shownRest = rest.slice(0, MAX_ROWS);
  const shownAutoplay = autoplay.slice(0, MAX_ROWS - shownRest.length);
  const hidden = rest.length - shownRest.length;
  const list = { selected, seen, focus, onPick, onMenu: setMenu };
  return (
    <View style={styles.panel}>
      {toolbar && <QueueToolbar clears={upNext.length + rest.length + autoplay.length > 0} />}
      <TvScrollView
        {...scrolling}
        centred
        scrollEventThrottle={32}
        showsVerticalScrollIndicator={false}
        style={styles.scroller}
        contentContainerStyle={styles.content}
      >
        {lock !== null && <Text style={styles.note}>{lock}</Text>}
        {current && <Heading>Now playing</Heading>}
        {current && <CurrentRow entry={current} />}
        {upNext.length > 0 && <Heading>Up next</Heading>}
        {upNext.length > 0 && <QueueList {...list} rows={upNext} above={1} />}
        {rest.length > 0 && (
          <Heading>{queue.source?.name ? `Playing from ${queue.source.name}` : 'Playing next'}</Heading>
        )}
        {rest.length > 0 && <QueueList {...list} rows={shownRest} above={1 + upNext.length} />}
        {hidden > 0 && <Text style={[styles.note, styles.more]}>{`And ${hidden} more`}</Text>}
        {shownAutoplay.length > 0 && <Heading>Autoplay</Heading>}
        {shownAutoplay.length > 0 && <Text style={styles.note}>Similar music, after your queue</Text>}
        {shownAutoplay.length > 0 && (
          <QueueList {...list} rows={shownAutoplay} above={1 + upNext.length + shownRest.length} />
        )}
        {upNext.length + rest.length + autoplay.length === 0 && (
          <Text style={styles.empty}>Nothing plays after this.</Text>
        )}
      </TvScrollView>
      {isTV && <RowMenu entryKey={menu} focus={focus} onClose={() => setMenu(null)} />}
    </View>
  );
}

function Heading({ children }: { children: string }) {
  return (
    <Text accessibilityRole="header" numberOfLines={1} style={styles.heading}>
      {children}
    </Text>
  );
}

/** Rows come and go in larger groups than this; until then a step of the scrolling draws nothing. */
const STEP = 2 * QUEUE_ROW_HEIGHT;
/** Until the panel's height is known: few rows, so that it opens at once. */
const FIRST_HEIGHT = 4 * QUEUE_ROW_HEIGHT;

function useSeen() {
  const [from, setFrom] = useState(0);
  const [height, setHeight] = useState(FIRST_HEIGHT);
  const seen: Seen = { from, height };
  return {
    seen,
    onLayout: ({ nativeEvent }: LayoutChangeEvent) => setHeight(nativeEvent.layout.height),
    onScroll: ({ nativeEvent }: { nativeEvent: NativeScrollEvent }) =>
      setFrom(STEP * Math.floor(nativeEvent.contentOffset.y / STEP)),
  };
}

/** On a TV a row that goes away hands its focus to the one that takes its place. */
function useRowFocus(keys: string[], onLost: () => void): RowFocus {
  const [wanted, setWanted] = useState<RowFocus['wanted']>(null);
  const focused = useRef<string | null>(null);
  const before = useRef(keys);
  const [note] = useState(() => (key: string | null) => {
    focused.current = key;
  });
  useEffect(() => {
    const old = before.current;
    before.current = keys;
    const key = focused.current;
    if (!isTV || !key || keys.includes(key)) return;
    // After a jump all up to the row are gone, after a removal only the row itself.
    const later = old.slice(old.indexOf(key) + 1).find((one) => keys.includes(one));
    const heir = later ?? keys.at(-1);
    focused.current = heir ?? null;
    if (heir) setWanted({ key: heir, part: 'song' });
    else onLost();
  }, [keys, onLost]);
  return { wanted, note, bring: (key) => setWanted({ key, part: 'menu' }) };
}

type RowMenuProps = { entryKey: string | null; focus: RowFocus; onClose(): void };

/** What a finger does by dragging and swiping. */
function RowMenu({ entryKey, focus, onClose }: RowMenuProps) {
  const queue = useAudioStore((state) => state.queue);
  const found = entryKey === null ? null : findRow(queueSections(queue), entryKey);
  const moves = found ? reorderMoves(found.position, found.rows.length) : [];
  // The queue may have changed by the time the sheet has gone.
  const move = (target: string | undefined) => {
    const { entries } = audioState().queue;
    const [from, to] = [entryKey, target].map((key) => entries.findIndex((entry) => entry.key === key));
    if (entryKey === null || from === undefined || to === undefined || from < 0 || to < 0) return;
    audioSession().move(from, to);
    focus.bring(entryKey);
  };
  const remove = () => {
    if (entryKey === null) return;
    focus.note(entryKey);
    audioSession().remove(entryKey);
  };
  return (
    <PlayerSheet
      visible={found !== null}
      title={found?.row.entry.item.Name || 'Queue'}
      sections={[
        {
          title: 'Queue',
          rows: [
            ...moves.map(({ key, label, to }) => ({
              key,
              label,
              onPress: () => move(found?.rows[to]?.entry.key),
            })),
            { key: 'remove', label: 'Remove from the queue', onPress: remove },
          ],
        },
      ]}
      onClose={onClose}
    />
  );
}

function findRow({ upNext, rest, autoplay }: QueueSections, key: string) {
  for (const rows of [upNext, rest, autoplay]) {
    const position = rows.findIndex(({ entry }) => entry.key === key);
    const row = rows[position];
    if (row) return { row, rows, position };
  }
  return null;
}

const ring = isTV && !isTvModern ? tv.focusRingWidth + tv.focusRingGap : 0;
const note = isTvModern ? tvFont(tvm.type.tileMeta) : font(type.footnote);

const styles = StyleSheet.create({
  panel: { flex: 1 },
  // The pictures stand in line with what is above the panel.
  scroller: { flex: 1, marginHorizontal: isTV ? 0 : -ROW_INSET },
  content: { paddingBottom: scaled(spacing.xl), paddingHorizontal: ring },
  heading: isTvModern
    ? {
        ...tvFont(tvm.type.meta),
        fontWeight: '700',
        color: c.textOnMediaSecondary,
        paddingTop: u(24),
        paddingBottom: u(8),
        paddingHorizontal: ROW_INSET,
      }
    : {
        ...font(type.headline),
        color: c.textOnMedia,
        paddingTop: scaled(spacing.lg),
        paddingBottom: scaled(spacing.xs),
        paddingHorizontal: ROW_INSET,
      },
  note: { ...note, color: c.textOnMediaSecondary, paddingHorizontal: ROW_INSET },
  more: { textAlign: 'center', paddingTop: scaled(spacing.md) },
  empty: {
    ...(isTvModern ? tvFont(tvm.type.body) : font(type.subheadline)),
    color: c.textOnMediaSecondary,
    textAlign: 'center',
    paddingTop: scaled(spacing.xl),
  },
});
