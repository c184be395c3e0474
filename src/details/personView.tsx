import { useChildren } from '@/api/hooks';
import { ItemRow } from '@/browse/itemRow';
import { counted } from '@/ui/format';
import { yearOf } from './facts';
import { DetailScaffold } from './scaffold';
import { Block, FailedBlock, SectionMessage } from './sections';
import type { DetailViewProps } from './videoViews';

export function PersonDetail({ item, onRefresh }: DetailViewProps) {
  const { data: titles, error, isLoading, refetch } = useChildren(item.Id, 'personItems');
  const born = yearOf(item.PremiereDate);
  const row = (title: string, type: string) => (
    <ItemRow
      title={title}
      shape="poster"
      items={titles?.filter(({ Type }) => Type === type)}
      isLoading={isLoading}
    />
  );
  return (
    <DetailScaffold
      item={item}
      meta={[born && `Born ${born}`, titles && counted(titles.length, 'title')]}
      onRefresh={onRefresh}
      footer={
        error && !titles ? (
          <FailedBlock error={error} onRetry={refetch} />
        ) : (
          <>
            {row('Movies', 'Movie')}
            {row('Shows', 'Series')}
            {titles?.length === 0 && (
              <Block>
                <SectionMessage text="No titles in your libraries." />
              </Block>
            )}
          </>
        )
      }
    />
  );
}
