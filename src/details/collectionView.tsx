import { useChildren, useFirstEntries } from '@/api/hooks';
import { ItemRow } from '@/browse/itemRow';
import { counted } from '@/ui/format';
import { shapeForList } from '@/ui/imageRules';
import { DetailScaffold } from './scaffold';
import { FailedBlock } from './sections';
import type { DetailViewProps } from './videoViews';

/** A collection of films, and any folder. */
export function CollectionDetail({ item, onRefresh }: DetailViewProps) {
  const { data: items, error, isLoading, refetch } = useChildren(item.Id, 'items');
  const first = useFirstEntries(item, 'items', !items);
  const isCollection = item.Type === 'BoxSet';
  const count = items?.length ?? item.ChildCount;
  return (
    <DetailScaffold
      item={item}
      eyebrow={isCollection ? 'Collection' : undefined}
      meta={[count == null ? null : counted(count, 'item')]}
      playable={isCollection}
      onRefresh={onRefresh}
      footer={
        error && !items && !first.length ? (
          <FailedBlock error={error} onRetry={refetch} />
        ) : (
          <ItemRow
            title="Items"
            shape={shapeForList(items ?? first, 'poster')}
            items={items ?? first}
            isLoading={isLoading && !first.length}
            hideWhenEmpty={false}
          />
        )
      }
    />
  );
}
