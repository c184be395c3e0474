import { View } from 'react-native';
import { RowHeader } from '@/browse/rowHeader';
import type { PageSection } from '@/extensions/format/pages';
import { isTV } from '@/theme/flags';
import { type TileShape, useLayout } from '@/theme/layout';
import { spacing } from '@/theme/tokens';
import { TvButtonRow } from '@/tvfocus/page';
import { Button } from '@/ui/button';
import { Delayed, Loading, SkeletonTile } from '@/ui/skeletons';
import { EntryListRow } from '../entryListRow';
import { EntryRow } from '../entryRow';
import { type FeedState, useFeedSection } from '../feeds';
import { SectionNote } from './notes';
import { EMPTY_TEXT, failedText, LIST_PREVIEW, type SectionMode, sectionBody } from './rules';

type SectionBlockProps = {
  extId: string;
  extensionName: string;
  section: PageSection;
  mode: Exclude<SectionMode, 'infinite'>;
  where: 'page' | 'home' | 'entry';
  onSeeAll?(): void;
  firstFocus?: boolean;
};

/** A section with the first entries of its list. */
export function SectionBlock({
  extId,
  extensionName,
  section,
  mode,
  where,
  onSeeAll,
  firstFocus = false,
}: SectionBlockProps) {
  const { title, shape, layout, feed: path, refreshSeconds } = section;
  const feed = useFeedSection({ extId, feed: path, refreshSeconds });
  const { rows, status, message, action, refresh } = feed;
  const shown = { extId, title, rows, onSeeAll, firstFocus };
  switch (sectionBody({ status, count: rows.length }, mode, where)) {
    case 'entries':
      return mode === 'preview' && layout === 'list' ? (
        <ListPreview {...shown} />
      ) : (
        <EntryRow {...shown} shape={shape} />
      );
    case 'failed':
      return (
        <SectionNote
          extId={extId}
          title={title}
          text={failedText(extensionName)}
          retry={where === 'page' ? { title: 'Try again', onPress: refresh } : undefined}
        />
      );
    case 'placeholder':
      return <Placeholder title={title} shape={shape} />;
    case 'empty':
      return (
        <SectionNote
          extId={extId}
          title={title}
          text={message ?? EMPTY_TEXT}
          action={action}
          retry={{ title: 'Reload', onPress: refresh }}
        />
      );
    case 'hidden':
      return null;
  }
}

const PLACES = 5;

function Placeholder({ title, shape }: { title: string; shape: TileShape }) {
  const { gutter, gap, rowTile, sectionGap } = useLayout();
  return (
    <View style={{ marginTop: sectionGap }}>
      <RowHeader title={title} />
      <Delayed>
        <Loading style={{ flexDirection: 'row', gap, marginLeft: gutter, overflow: 'hidden' }}>
          {Array.from({ length: PLACES }, (_, at) => (
            <SkeletonTile key={at} shape={shape} width={rowTile[shape]} />
          ))}
        </Loading>
      </Delayed>
    </View>
  );
}

type ListPreviewProps = {
  extId: string;
  title: string;
  rows: FeedState['rows'];
  onSeeAll?(): void;
  firstFocus: boolean;
};

function ListPreview({ extId, title, rows, onSeeAll, firstFocus }: ListPreviewProps) {
  const { gutter, sectionGap } = useLayout();
  return (
    <View style={{ marginTop: sectionGap }}>
      <RowHeader title={title} onSeeAll={onSeeAll} />
      {rows.slice(0, LIST_PREVIEW).map((row, at) => (
        <EntryListRow key={row.entry.key} extId={extId} row={row} firstFocus={firstFocus && at === 0} />
      ))}
      {isTV && onSeeAll && (
        // As wide as the rows above it: down from there would else lead past the button.
        <TvButtonRow style={{ marginHorizontal: gutter, marginTop: spacing.md, alignItems: 'flex-start' }}>
          <Button variant="tonal" title="See all" onPress={onSeeAll} />
        </TvButtonRow>
      )}
    </View>
  );
}
