import { Stack } from 'expo-router';
import type { ReactNode } from 'react';
import type { TileShape } from '@/theme/layout';
import { FadeInAfterLoad, GridSkeleton } from '@/ui/skeletons';
import { ErrorState } from '@/ui/states';

type ListQuery = { data?: unknown; isPending: boolean; error: unknown; refetch(): unknown };

/** Loading, failed or there: a page that is one grid. */
export function GridPage({
  title,
  shape,
  query: { data, isPending, error, refetch },
  children,
}: {
  title: string;
  shape: TileShape;
  query: ListQuery;
  children: ReactNode;
}) {
  return (
    <>
      <Stack.Screen options={{ title }} />
      <FadeInAfterLoad loading={isPending}>
        {isPending ? (
          <GridSkeleton shape={shape} title={title} />
        ) : error && !data ? (
          <ErrorState error={error} onRetry={() => void refetch()} />
        ) : (
          children
        )}
      </FadeInAfterLoad>
    </>
  );
}
