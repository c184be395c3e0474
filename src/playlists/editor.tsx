import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { DownloadGlyph } from '@/browse/marks';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { font, scaled, scriptStyle } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, radius, sizes, spacing, type } from '@/theme/tokens';
import { episodeLabel, formatClock } from '@/ui/format';
import { Icon } from '@/ui/icon';
import { ItemImage } from '@/ui/itemImage';
import { ReorderList } from '@/ui/reorderList';
import { Touchable } from '@/ui/touchable';
import { TV_ROW_BUTTON, TvIconButton } from '@/ui/tvButtons';
import { moveItem, removeItems } from './operations';

type PlaylistEditorProps = {
  playlistId: string;
  entries: readonly BaseItemDto[];
  /** One for each entry. */
  keys: readonly string[];
};

const ROW_HEIGHT = scaled(64);

/** A playlist's entries, to be put in order and taken out. */
export function PlaylistEditor({ playlistId, entries, keys }: PlaylistEditorProps) {
  const styles = useStyles(makeStyles);
  const { gutter } = useLayout();
  return (
    <>
      <Text style={[styles.hint, { paddingHorizontal: gutter }]}>
        {isTV
          ? 'Select the arrows on an entry to move it. Select the bin to remove it.'
          : 'Drag the handles to change the order. Tap the bin to remove an entry.'}
      </Text>
      <ReorderList
        rows={entries}
        rowKey={(_, at) => keys[at] ?? String(at)}
        rowHeight={ROW_HEIGHT}
        label={({ Name }) => Name}
        onMove={(from, to) => moveItem(playlistId, from, to)}
        renderRow={(entry, _, handle) => (
          <EditRow entry={entry} handle={handle} onRemove={() => void removeItems(playlistId, [entry])} />
        )}
      />
    </>
  );
}

function secondLine(entry: BaseItemDto): string | null | undefined {
  if (entry.Type === 'Episode') return [entry.SeriesName, episodeLabel(entry)].filter(Boolean).join(' · ');
  return entry.Artists?.join(', ') || entry.AlbumArtist;
}

type EditRowProps = { entry: BaseItemDto; handle: ReactNode; onRemove(): void };

function EditRow({ entry, handle, onRemove }: EditRowProps) {
  const styles = useStyles(makeStyles);
  const { gutter } = useLayout();
  const second = secondLine(entry);
  return (
    <View style={[styles.row, { marginLeft: gutter, paddingRight: isTV ? gutter : gutter - HANDLE_INSET }]}>
      <ItemImage
        item={entry}
        variant="square"
        width={scaled(sizes.trackArt)}
        aspectRatio={1}
        rounded={radius.sm}
        hideArtTitle
      />
      <View style={styles.texts}>
        <Text numberOfLines={1} style={[styles.name, scriptStyle(entry.Name, styles.name)]}>
          {entry.Name}
        </Text>
        {!!second && (
          <Text numberOfLines={1} style={styles.second}>
            {second}
          </Text>
        )}
      </View>
      <DownloadGlyph id={entry.Id} />
      <Text style={styles.length}>{formatClock(entry.RunTimeTicks)}</Text>
      <Bin label={`Remove ${entry.Name || 'item'}`} onPress={onRemove} />
      {handle}
    </View>
  );
}

function Bin({ label, onPress }: { label: string; onPress(): void }) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  if (isTV) return <TvIconButton icon="trash" label={label} size={TV_ROW_BUTTON} plain onPress={onPress} />;
  return (
    <Touchable
      kind="icon"
      radius={radius.pill}
      hitSlop={6}
      accessibilityRole="button"
      accessibilityLabel={label}
      onPress={onPress}
      style={styles.bin}
    >
      <Icon name="trash" size={iconSize.md} color={c.danger} />
    </Touchable>
  );
}

/** The handle's touch area reaches this far beyond its icon. */
const HANDLE_INSET = (sizes.iconButton - iconSize.md) / 2;

const makeStyles = createStyles(({ c }) => ({
  hint: { ...font(type.footnote), color: c.text2, paddingBottom: scaled(spacing.md) },
  row: {
    height: ROW_HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    gap: scaled(spacing.md),
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: c.separator,
  },
  texts: { flex: 1 },
  name: { ...font(type.callout), color: c.text },
  second: { ...font(type.footnote), color: c.text2 },
  length: {
    ...font(type.footnote, { tabular: true }),
    color: c.text3,
    minWidth: scaled(38),
    textAlign: 'right',
  },
  bin: {
    width: sizes.iconButtonDense,
    height: sizes.iconButtonDense,
    alignItems: 'center',
    justifyContent: 'center',
  },
}));
