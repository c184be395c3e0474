import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { LengthPill } from '@/browse/lengthPill';
import { ListRow } from '@/browse/listRow';
import { PlainArt } from '@/browse/plainArt';
import { ProgressBar } from '@/browse/tileMarks';
import type { FeedRow } from '@/extensions/feedRows';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { font, scaled, scriptStyle } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { iconSize, radius, sizes, spacing, type } from '@/theme/tokens';
import { lengthLabel } from '@/ui/format';
import { Icon } from '@/ui/icon';
import { ItemImage } from '@/ui/itemImage';
import { openEntryMenu } from './entryMenu';
import { entryTap, tileOfEntry } from './entryTaps';
import { useExtGroup, useOpenEntry } from './useOpenEntry';

type EntryListRowProps = { extId: string; row: FeedRow; firstFocus?: boolean };

const ASPECT = 16 / 9;
const WIDTH = scaled(sizes.episodeThumb);
const PHONE_WIDTH = Math.round(0.75 * WIDTH);

// A list calls for its rows again when it scrolls or grows; only those whose entry changed are drawn.
/** An entry as a line of a list. */
export const EntryListRow = memo(function EntryListRow({ extId, row, firstFocus }: EntryListRowProps) {
  const { entry, item } = row;
  const { c } = useTheme();
  const { bp } = useLayout();
  const open = useOpenEntry(extId);
  const group = useExtGroup();
  const { id, kind, poster, progress, duration } = tileOfEntry(entry);
  const title = entry.title ?? item?.Name ?? '';
  const { subtitle, badge, media } = entry;
  const isPressable = !!entryTap(entry, { hasItem: !!item });
  const width = bp === 'compact' && !isTV ? PHONE_WIDTH : WIDTH;
  const place = { width, aspectRatio: ASPECT, rounded: radius.sm };
  return (
    <ListRow
      label={[title, subtitle, badge, !item && lengthLabel(duration)]}
      onPress={isPressable ? () => open(row) : undefined}
      onLongPress={!item && media ? () => openEntryMenu({ extId, entry, group }) : undefined}
      firstFocus={firstFocus}
    >
      <View>
        {item ? (
          <ItemImage item={item} variant="landscape" hideArtTitle {...place} />
        ) : (
          <PlainArt uri={poster} name={title} id={id} kind={kind} showTitle={false} {...place} />
        )}
        {!item && <LengthPill seconds={duration} aboveProgress={progress !== null} />}
        {typeof progress === 'number' && <ProgressBar fraction={progress} />}
      </View>
      <View style={styles.texts}>
        <Text
          numberOfLines={2}
          style={[styles.title, scriptStyle(title, styles.title, true), { color: c.text }]}
        >
          {title}
        </Text>
        {!!subtitle && (
          <Text numberOfLines={2} style={[font(type.footnote), { color: c.text2 }]}>
            {subtitle}
          </Text>
        )}
        {!!badge && (
          <View style={[styles.badge, { backgroundColor: c.accentSoft }]}>
            <Text numberOfLines={1} style={[styles.badgeText, { color: c.accent }]}>
              {badge}
            </Text>
          </View>
        )}
      </View>
      {isPressable && (
        <Icon name="chevron.right" size={scaled(iconSize.xs)} color={c.text3} weight="semibold" />
      )}
    </ListRow>
  );
});

const styles = StyleSheet.create({
  texts: { flex: 1, gap: spacing.xs },
  title: { ...font(type.subheadline), fontWeight: '600' },
  badge: {
    alignSelf: 'flex-start',
    maxWidth: '100%',
    paddingHorizontal: scaled(spacing.sm),
    paddingVertical: scaled(2),
    borderRadius: radius.pill,
  },
  badgeText: { ...font(type.caption1), fontWeight: '600' },
});
