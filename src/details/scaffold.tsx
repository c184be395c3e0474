import { isTV } from '@/theme/flags';
import { TogetherSheetHost } from '@/together/port';
import type { DetailProps } from './page';
import { TouchPage } from './touchPage';
import { TvDetailPage } from './tvPage';

const Page = isTV ? TvDetailPage : TouchPage;

/** The frame of every item's page: picture, title, facts, buttons, then what the kind of item adds. */
export function DetailScaffold<Row>(props: DetailProps<Row>) {
  return (
    <>
      <Page {...props} />
      <TogetherSheetHost where="item" />
    </>
  );
}
