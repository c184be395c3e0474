import { startTransition, useEffect, useState } from 'react';
import { isTV } from '@/theme/flags';
import { TogetherSheetHost } from '@/together/port';
import type { DetailProps } from './page';
import { TouchPage } from './touchPage';
import { TvDetailPage } from './tvPage';

const Page = isTV ? TvDetailPage : TouchPage;
const NOTHING_BELOW = { beforeRows: undefined, rows: undefined, footer: undefined };

/** The frame of every item's page: picture, title, facts, buttons, then what the kind of item adds. */
export function DetailScaffold<Row>(props: DetailProps<Row>) {
  const isDrawn = useIsDrawn();
  return (
    <>
      <Page {...props} {...(isDrawn ? null : NOTHING_BELOW)} />
      <TogetherSheetHost where="item" />
    </>
  );
}

/** The lists under the top are mounted once the top is on the screen: a press is answered sooner. */
function useIsDrawn(): boolean {
  const [isDrawn, setDrawn] = useState(false);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>;
    const frame = requestAnimationFrame(() => {
      timer = setTimeout(() => startTransition(() => setDrawn(true)), 0);
    });
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  }, []);
  return isDrawn;
}
