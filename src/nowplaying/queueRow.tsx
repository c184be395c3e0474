import type { ReactNode, Ref } from 'react';
import {
  type AccessibilityActionEvent,
  type AccessibilityActionInfo,
  StyleSheet,
  Text,
  View,
} from 'react-native';
import type { QueueEntry } from '@/audio/queue';
import { artistLine } from '@/audio/slimItem';
import { c } from '@/player/tokens';
import { isTV } from '@/theme/flags';
import { font, scaled, scriptStyle } from '@/theme/text';
import { radius, sizes, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Icon } from '@/ui/icon';
import { ItemImage } from '@/ui/itemImage';
import { Touchable } from '@/ui/touchable';

export const QUEUE_ROW_HEIGHT = isTvModern ? u(tvm.size.listRowHeight) : scaled(60);
/** Between a row's edge, up to which it lights up, and its picture. */
export const ROW_INSET = isTvModern ? u(16) : scaled(spacing.xs);
const ART = isTvModern ? u(64) : scaled(sizes.trackArt);
const ART_CORNER = isTvModern ? u(8) : radius.sm;
/** Two larger lines have no room in a row. */
const LARGEST_LETTERS = 1.5;
const CORNER = isTvModern ? u(tvm.size.listRowRadius) : radius.md;

const labelOf = ({ item }: QueueEntry, ...more: string[]) =>
  [item.Name, artistLine(item), ...more].filter(Boolean).join(', ');

/** The song that plays: nothing can be done with it here. */
export function CurrentRow({ entry }: { entry: QueueEntry }) {
  return (
    <View accessible accessibilityLabel={labelOf(entry, 'now playing')} style={styles.row}>
      <Song entry={entry} playing />
      <Icon name="waveform" size={isTvModern ? u(28) : scaled(18)} color={c.accent} weight="semibold" />
    </View>
  );
}

type QueueRowProps = {
  entry: QueueEntry;
  /** The keyboard's choice. */
  selected: boolean;
  onPress(): void;
  onFocus(): void;
  onBlur(): void;
  actions: AccessibilityActionInfo[];
  onAction(name: string): void;
  /** At the row's end. */
  children?: ReactNode;
  ref?: Ref<View>;
};

/** A song that is still to come. */
export function QueueRow({ entry, selected, actions, onAction, children, ...control }: QueueRowProps) {
  return (
    <Touchable
      {...control}
      kind="row"
      radius={CORNER}
      accessibilityRole="button"
      accessibilityLabel={labelOf(entry)}
      accessibilityHint="Plays this now"
      accessibilityState={selected ? { selected } : undefined}
      accessibilityActions={actions}
      onAccessibilityAction={({ nativeEvent }: AccessibilityActionEvent) => onAction(nativeEvent.actionName)}
      containerStyle={styles.control}
      style={({ pressed }) => [styles.row, !isTV && (pressed || selected) && styles.lit]}
    >
      <Song entry={entry} />
      {children}
    </Touchable>
  );
}

function Song({ entry: { item }, playing = false }: { entry: QueueEntry; playing?: boolean }) {
  const artists = artistLine(item);
  return (
    <>
      <ItemImage item={item} variant="square" width={ART} aspectRatio={1} rounded={ART_CORNER} hideArtTitle />
      <View style={styles.texts}>
        <Text
          numberOfLines={1}
          maxFontSizeMultiplier={LARGEST_LETTERS}
          style={[styles.name, scriptStyle(item.Name, styles.name), playing && styles.playing]}
        >
          {item.Name}
        </Text>
        {!!artists && (
          <Text
            numberOfLines={1}
            maxFontSizeMultiplier={LARGEST_LETTERS}
            style={[styles.artists, scriptStyle(artists, styles.artists)]}
          >
            {artists}
          </Text>
        )}
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  control: { flex: 1 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    height: QUEUE_ROW_HEIGHT,
    gap: isTvModern ? u(20) : scaled(spacing.md),
    paddingHorizontal: ROW_INSET,
    borderRadius: CORNER,
  },
  lit: { backgroundColor: 'rgba(255,255,255,0.10)' },
  texts: { flex: 1, gap: 1 },
  name: {
    ...(isTvModern ? tvFont(tvm.type.tileTitle) : { ...font(type.subheadline), fontWeight: '600' }),
    color: c.textOnMedia,
  },
  playing: { color: c.accent },
  artists: {
    ...(isTvModern ? tvFont(tvm.type.tileMeta) : font(type.footnote)),
    color: c.textOnMediaSecondary,
  },
});
