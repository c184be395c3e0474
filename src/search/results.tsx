import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { Text, View } from 'react-native';
import { openItemMenu } from '@/actions/itemMenu';
import { ItemRow } from '@/browse/itemRow';
import { RowHeader } from '@/browse/rowHeader';
import { TrackRow } from '@/browse/trackRow';
import { player } from '@/playback/player';
import { useLayout } from '@/theme/layout';
import { font } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';
import { useIsDrawn } from '@/ui/drawn';
import { shapeFor } from '@/ui/imageRules';
import type { Found } from './found';
import type { SearchSection } from './rules';
import { TopResult } from './topResult';

/** Enough for the first sight of an answer. */
const FIRST_SECTIONS = 2;
/** More songs than these are better looked for in the library. */
const MAX_SONGS = 8;

type ResultsProps = {
  found: Found;
  top: BaseItemDto | undefined;
  /** Something was taken from the results, so this was the search that was meant. */
  onUse(): void;
};

export function Results({ found: { sections, localOnly, isLate, serverOf }, top, onUse }: ResultsProps) {
  const { c } = useTheme();
  const { gutter } = useLayout();
  const isDrawn = useIsDrawn();
  const shown = isDrawn ? sections : sections.slice(0, FIRST_SECTIONS);
  return (
    <View style={isLate && { opacity: 0.6 }}>
      {top && <TopResult item={top} onPlay={onUse} />}
      {shown.map((section) =>
        section.key === 'songs' ? (
          <Songs key="songs" section={section} serverOf={serverOf} onUse={onUse} />
        ) : (
          <ItemRow
            key={section.key}
            title={section.title}
            items={section.items}
            shape={section.items[0] ? shapeFor(section.items[0]) : 'poster'}
            tileSubtitle={serverOf}
          />
        ),
      )}
      {localOnly && (
        <Text
          style={{
            ...font(type.footnote),
            color: c.text2,
            marginHorizontal: gutter,
            marginTop: spacing.xl,
          }}
        >
          Showing downloads only. The server cannot be reached.
        </Text>
      )}
    </View>
  );
}

type SongsProps = { section: SearchSection; serverOf: Found['serverOf']; onUse(): void };

function Songs({ section: { title, items }, serverOf, onUse }: SongsProps) {
  const { sectionGap } = useLayout();
  const songs = items.slice(0, MAX_SONGS);
  return (
    <View style={{ marginTop: sectionGap }}>
      <RowHeader title={title} />
      {songs.map((song, index) => (
        <TrackRow
          key={song.Id ?? index}
          item={song}
          index={index}
          showArt
          queue="both"
          note={serverOf?.(song)}
          last={index === songs.length - 1}
          onPress={() => {
            onUse();
            player.play({ item: song });
          }}
          onLongPress={() => {
            onUse();
            openItemMenu(song);
          }}
        />
      ))}
    </View>
  );
}
