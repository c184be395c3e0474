import { useChildren } from '@/api/hooks';
import { ItemRow } from '@/browse/itemRow';
import { counted } from '@/ui/format';
import { shapeForList } from '@/ui/imageRules';
import { DetailScaffold } from './scaffold';
import { FailedBlock } from './sections';
import type { DetailViewProps } from './videoViews';

/** A collection of films, and any folder. */
export function CollectionDetail({ item, onRefresh }: DetailViewProps) {
  const { data: items, error, isLoading, refetch } = useChildren(item.Id, 'items');
  const isCollection = item.Type === 'BoxSet';
  return (
    <DetailScaffold
      item={item}
      eyebrow={isCollection ? 'Collection' : undefined}
      meta={[items && counted(items.length, 'item')]}
      playable={isCollection}
      onRefresh={onRefresh}
      footer={
        error && !items ? (
          <FailedBlock error={error} onRetry={refetch} />
        ) : (
          <ItemRow
            title="Items"
            shape={shapeForList(items ?? [], 'poster')}
            items={items}
            isLoading={isLoading}
            hideWhenEmpty={false}
          />
        )
      }
    />
  );
}
