import { use } from 'react';
import { isTV } from '@/theme/flags';
import { useIsDrawn } from '@/ui/drawn';
import { DetailSkeleton } from '@/ui/skeletons';
import { type DetailProps, PageProblem, useDetailTop } from './page';
import { FailedBlock } from './sections';
import { TouchPage } from './touchPage';
import { TvDetailPage } from './tvPage';
import { TvDetailSkeleton } from './tvSkeleton';

/** A page with a title's picture, name, facts and buttons at its top. */
export const DetailPage = isTV ? TvDetailPage : TouchPage;

/** The same while it is still loading. */
export const PageSkeleton = isTV ? TvDetailSkeleton : DetailSkeleton;

/** The frame of every item's page; below the top stands what the kind of item adds. */
export function DetailScaffold<Row>(props: DetailProps<Row>) {
  const { beforeRows, rows, rowKey, renderRow, footer, sheets, onRefresh } = props;
  const frame = { top: useDetailTop(props), sheets, onRefresh };
  // The lists under the top come after it: a press is answered sooner.
  const isDrawn = useIsDrawn();
  const problem = use(PageProblem);
  if (problem) return <DetailPage {...frame} beforeRows={<FailedBlock {...problem} />} />;
  if (!isDrawn) return <DetailPage {...frame} />;
  return (
    <DetailPage
      {...frame}
      beforeRows={beforeRows}
      rows={rows}
      rowKey={rowKey}
      renderRow={renderRow}
      footer={footer}
    />
  );
}
