import { use } from 'react';
import { isTV } from '@/theme/flags';
import { useIsDrawn } from '@/ui/drawn';
import { type DetailProps, PageProblem } from './page';
import { FailedBlock } from './sections';
import { TouchPage } from './touchPage';
import { TvDetailPage } from './tvPage';

const Page = isTV ? TvDetailPage : TouchPage;
const NOTHING_BELOW = { beforeRows: undefined, rows: undefined, footer: undefined };

/** The frame of every item's page: picture, title, facts, buttons, then what the kind of item adds. */
export function DetailScaffold<Row>(props: DetailProps<Row>) {
  // The lists under the top come after it: a press is answered sooner.
  const isDrawn = useIsDrawn();
  const problem = use(PageProblem);
  if (problem) return <Page {...props} {...NOTHING_BELOW} beforeRows={<FailedBlock {...problem} />} />;
  return <Page {...props} {...(isDrawn ? null : NOTHING_BELOW)} />;
}
