import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { type ReactNode, type RefCallback, useRef } from 'react';
import { Text, View } from 'react-native';
import { DownloadGlyph } from '@/browse/marks';
import { moveItem, removeItems } from '@/playlists/operations';
import { isTV } from '@/theme/flags';
import { titleLines, useLayout } from '@/theme/layout';
import { font, heightWithText, scaled, scriptStyle } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, radius, sizes, spacing, type } from '@/theme/tokens';
import { focusView } from '@/tvfocus/engine';
import { episodeLabel, formatClock, joined } from '@/ui/format';
import { Icon } from '@/ui/icon';
import { ItemImage } from '@/ui/itemImage';
import { ReorderList } from '@/ui/reorderList';
import { Touchable } from '@/ui/touchable';
import { TV_ROW_BUTTON, TvIconButton } from '@/ui/tvButtons';

type PlaylistEditorProps = {
  playlistId: string;
  entries: readonly BaseItemDto[];
  /** One for each entry. */
  keys: readonly string[];
};

const rowHeight = () => heightWithText(scaled(64), scaled(40));
const ART = scaled(sizes.trackArt);
const GAP = scaled(spacing.md);

/** A playlist's entries, to be put in order and taken out. */
export function PlaylistEditor({ playlistId, entries, keys }: PlaylistEditorProps) {
  const styles = useStyles(makeStyles);
  const { gutter } = useLayout();
  const bins = useRef(new Map<string, View>());
  const remove = (entry: BaseItemDto, at: number) => {
    // The focus must not go with the row.
    if (isTV) focusView(bins.current.get(keys[at + 1] ?? keys[at - 1] ?? ''));
    void removeItems(playlistId, [entry]);
  };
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
        rowHeight={rowHeight()}
        label={({ Name }) => Name}
        onMove={(from, to) => moveItem(playlistId, from, to)}
        renderRow={(entry, at, handle) => (
          <EditRow
            entry={entry}
            handle={handle}
            binRef={(bin) => {
              const key = keys[at] ?? '';
              if (bin) bins.current.set(key, bin);
              else bins.current.delete(key);
            }}
            onRemove={() => remove(entry, at)}
          />
        )}
      />
    </>
  );
}

function secondLine(entry: BaseItemDto): string | null | undefined {
  if (entry.Type === 'Episode') return joined(entry.SeriesName, episodeLabel(entry));
  return entry.Artists?.join(', ') || entry.AlbumArtist;
}

type EditRowProps = { entry: BaseItemDto; handle: ReactNode; binRef: RefCallback<View>; onRemove(): void };

function EditRow({ entry, handle, binRef, onRemove }: EditRowProps) {
  const styles = useStyles(makeStyles);
  const { gutter } = useLayout();
  const second = secondLine(entry);
  return (
    <View
      style={[
        styles.row,
        { height: rowHeight(), paddingLeft: gutter, paddingRight: isTV ? gutter : gutter - HANDLE_INSET },
      ]}
    >
      <ItemImage item={entry} variant="square" width={ART} aspectRatio={1} rounded={radius.sm} hideArtTitle />
      <View style={styles.texts}>
        <Text
          numberOfLines={second ? 1 : titleLines()}
          style={[styles.name, scriptStyle(entry.Name, styles.name)]}
        >
          {entry.Name}
        </Text>
        {!!second && (
          <Text numberOfLines={1} style={styles.second}>
            {second}
          </Text>
        )}
      </View>
      <DownloadGlyph id={entry.Id} />
      <Text maxFontSizeMultiplier={1.3} style={styles.length}>
        {formatClock(entry.RunTimeTicks)}
      </Text>
      <Bin ref={binRef} label={`Remove ${entry.Name || 'item'}`} onPress={onRemove} />
      {handle}
      <View style={[styles.line, { left: gutter + ART + GAP, right: gutter }]} />
    </View>
  );
}

type BinProps = { ref: RefCallback<View>; label: string; onPress(): void };

function Bin({ ref, label, onPress }: BinProps) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  if (isTV)
    return <TvIconButton ref={ref} icon="trash" label={label} size={TV_ROW_BUTTON} plain onPress={onPress} />;
  return (
    <Touchable
      ref={ref}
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
    backgroundColor: c.bg,
    flexDirection: 'row',
    alignItems: 'center',
    gap: GAP,
  },
  line: { position: 'absolute', bottom: 0, height: sizes.hairline, backgroundColor: c.separator },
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
