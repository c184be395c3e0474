import { memo, use, useEffect, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import Animated, { useAnimatedStyle } from 'react-native-reanimated';
import type { PlacedEntry } from '@/audio/queue';
import { audioSession } from '@/audio/session';
import { audioState } from '@/audio/store';
import { SwipeRow } from '@/browse/swipeRow';
import { useQueueLocked } from '@/playback/groupGates';
import { c } from '@/player/tokens';
import { isTV } from '@/theme/flags';
import { scaled } from '@/theme/text';
import { radius, sizes, spacing } from '@/theme/tokens';
import { focusView } from '@/tvfocus/engine';
import { TvRowScroll } from '@/tvfocus/scroll';
import { type Drag, useDrag } from '@/ui/drag';
import { DragRow } from '@/ui/dragRow';
import { Icon } from '@/ui/icon';
import { drawnRows } from '@/ui/reorderRules';
import { TV_ROW_BUTTON, TvIconButton } from '@/ui/tvButtons';
import { QUEUE_ROW_HEIGHT, QueueRow } from './queueRow';

/** The part of the panel's content that is to be seen. */
export type Seen = { from: number; height: number };

/** What the panel knows of its rows on a TV. */
export type RowFocus = {
  /** Brings the focus to a row, with each new object anew. */
  wanted: { key: string; part: 'song' | 'menu' } | null;
  /** For a row that was moved from its menu. */
  bring(key: string): void;
  /** Which row has it, or null. */
  note(key: string | null): void;
};

type QueueListProps = {
  rows: PlacedEntry[];
  /** How many rows stand above the list. */
  above: number;
  selected: string | null;
  seen: Seen;
  focus: RowFocus;
  /** Before a row plays. */
  onPick(): void;
  onMenu(key: string): void;
};

/** One section of the queue, to be put in order. Only the rows near those in sight are there. */
export function QueueList({ rows, above, selected, seen, focus, onPick, onMenu }: QueueListProps) {
  const drag = useDrag(
    rows.map(({ entry }) => entry.key),
    QUEUE_ROW_HEIGHT,
    (from, to) => moveRow(rows, from, to),
  );
  const { list } = drag;
  // The headings don't matter: more rows are drawn than are in sight.
  const isLocked = useQueueLocked() !== null;
  const { from, to } = drawnRows(above * QUEUE_ROW_HEIGHT - seen.from, seen.height, QUEUE_ROW_HEIGHT);
  return (
    <Animated.View ref={list} style={{ height: rows.length * QUEUE_ROW_HEIGHT }}>
      {rows.map((row, position) => {
        const { key } = row.entry;
        const isWanted = focus.wanted?.key === key;
        if (!isWanted && (position < from || position >= to)) return null;
        return (
          <Row
            key={key}
            row={row}
            position={position}
            drag={drag}
            locked={isLocked}
            selected={key === selected}
            wanted={isWanted ? focus.wanted : null}
            onFocused={focus.note}
            onPick={onPick}
            onMenu={onMenu}
          />
        );
      })}
    </Animated.View>
  );
}

function moveRow(rows: PlacedEntry[], from: number, to: number): void {
  const [moved, target] = [rows[from], rows[to]];
  if (moved && target) audioSession().move(moved.index, target.index);
}

/** False when the queue may not be changed now. */
function remove(key: string): boolean {
  audioSession().remove(key);
  return !audioState().queue.entries.some((entry) => entry.key === key);
}

const ACTIONS = [
  { name: 'moveUp', label: 'Move up' },
  { name: 'moveDown', label: 'Move down' },
  { name: 'remove', label: 'Remove from the queue' },
];

type RowProps = {
  row: PlacedEntry;
  position: number;
  drag: Drag;
  /** It can be played, and not be moved or removed. */
  locked: boolean;
  selected: boolean;
  wanted: RowFocus['wanted'];
  onFocused(key: string | null): void;
  onPick(): void;
  onMenu(key: string): void;
};

// The list is drawn with each step of the scrolling; only rows that changed are.
const Row = memo(function Row({
  row: { entry },
  position,
  drag,
  locked,
  selected,
  wanted,
  onFocused,
  onPick,
  onMenu,
}: RowProps) {
  const { key, item } = entry;
  const song = useRef<View>(null);
  const menu = useRef<View>(null);
  const page = use(TvRowScroll);
  useEffect(() => {
    if (!wanted) return;
    const { current } = wanted.part === 'song' ? song : menu;
    const timer = setTimeout(() => {
      focusView(current);
      // One that has the focus already is not scrolled to for it.
      if (current && wanted.part === 'menu') page?.scrollTo(current);
    }, FOCUS_MS);
    return () => clearTimeout(timer);
  }, [wanted, page]);
  const act = (name: string) => {
    if (name === 'remove') remove(key);
    else drag.move(position, position + (name === 'moveUp' ? -1 : 1));
  };
  const control = {
    entry,
    selected,
    actions: locked ? [] : ACTIONS,
    onAction: act,
    onFocus: () => onFocused(key),
    onBlur: () => onFocused(null),
    onPress() {
      // The end of a drag is no press.
      if (drag.active.get() >= 0) return;
      onPick();
      audioSession().jump(key);
    },
  };
  return (
    <DragRow position={position} drag={drag} fixed={isTV || locked}>
      {(grip) =>
        isTV ? (
          <View style={styles.tvRow}>
            <QueueRow ref={song} {...control} />
            <TvIconButton
              ref={menu}
              icon="ellipsis"
              label={`More for ${item.Name || 'this song'}`}
              size={TV_ROW_BUTTON}
              plain
              onFocus={control.onFocus}
              onBlur={control.onBlur}
              onPress={() => onMenu(key)}
            />
          </View>
        ) : (
          <>
            <LiftedGround position={position} drag={drag} />
            <SwipeRow enabled={!locked} label="Remove" ground="transparent" onSwipe={() => remove(key)}>
              <QueueRow {...control}>
                {!locked &&
                  grip(
                    <View aria-hidden style={styles.handle}>
                      <Icon name="line.3.horizontal" size={HANDLE_ICON} color={c.textOnMediaSecondary} />
                    </View>,
                  )}
              </QueueRow>
            </SwipeRow>
          </>
        )
      }
    </DragRow>
  );
});

/** Rows lie on the blurred cover. One that is lifted would show those below it through its letters. */
function LiftedGround({ position, drag }: { position: number; drag: Drag }) {
  const shown = useAnimatedStyle(() => ({ opacity: drag.active.get() === position ? 1 : 0 }));
  return <Animated.View style={[styles.ground, shown]} />;
}

const FOCUS_MS = 50;
const HANDLE_ICON = 18;

const styles = StyleSheet.create({
  tvRow: { flexDirection: 'row', alignItems: 'center', gap: scaled(spacing.xs) },
  handle: {
    width: sizes.iconButton,
    height: sizes.iconButton,
    // Its lines end where the row does.
    marginRight: (HANDLE_ICON - sizes.iconButton) / 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  ground: {
    ...StyleSheet.absoluteFill,
    borderRadius: radius.md,
    backgroundColor: c.surface3,
    boxShadow: '0 6px 16px rgba(0,0,0,0.4)',
    pointerEvents: 'none',
  },
});
