import { useRef } from 'react';
import { View } from 'react-native';
import { RowHeader } from '@/browse/rowHeader';
import type { PageSection } from '@/extensions/format/pages';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { spacing } from '@/theme/tokens';
import { TvButtonRow, TvFocusGuide } from '@/tvfocus/page';
import { usePageRow } from '@/tvfocus/scroll';
import { Button } from '@/ui/button';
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
  const state = sectionBody({ status, count: rows.length }, mode, where);
  if (state === 'hidden') return null;
  const body = () => {
    switch (state) {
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
            firstFocus={firstFocus}
          />
        );
      case 'placeholder':
        return <EntryRow {...shown} rows={undefined} onSeeAll={undefined} shape={shape} />;
      case 'empty':
        return (
          <SectionNote
            extId={extId}
            title={title}
            text={message ?? EMPTY_TEXT}
            action={action}
            retry={{ title: 'Reload', onPress: refresh }}
            firstFocus={firstFocus}
          />
        );
    }
  };
  // On a TV what comes next takes over the focus of what was here: it would go back to the top of the page. A guide
  // without anything in it would hold up the remote.
  return <TvFocusGuide autoFocus={state !== 'failed' || where === 'page'}>{body()}</TvFocusGuide>;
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
  const row = useRef<View>(null);
  usePageRow(row);
  return (
    <View ref={row} collapsable={false} style={{ marginTop: sectionGap }}>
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
