import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { type ReactNode, use } from 'react';
import { Text, View } from 'react-native';
import { useSimilar } from '@/api/hooks';
import { ItemRow } from '@/browse/itemRow';
import { personToItem } from '@/browse/people';
import { RowHeader } from '@/browse/rowHeader';
import { useOffline } from '@/net/reachability';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { font } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { radius, type } from '@/theme/tokens';
import { shapeForList } from '@/ui/imageRules';
import { ItemImage } from '@/ui/itemImage';
import { ErrorState } from '@/ui/states';
import { Touchable } from '@/ui/touchable';
import { heroLayout } from './heroLayout';
import { PartialItem } from './page';
import { TvHeroFrame } from './tvHeroParts';

export function Block({ children }: { children: ReactNode }) {
  const { sectionGap } = useLayout();
  return <View style={{ marginTop: sectionGap }}>{children}</View>;
}

/** In the place of a list that did not load. */
export function FailedBlock({
  title,
  error,
  onRetry,
}: {
  title?: string;
  error: unknown;
  onRetry(): unknown;
}) {
  const { gutter } = useLayout();
  return (
    <Block>
      {title && <RowHeader title={title} />}
      <ErrorState compact error={error} onRetry={() => void onRetry()} style={{ marginHorizontal: gutter }} />
    </Block>
  );
}

/** A short note in a list that is empty. */
export function SectionMessage({ text }: { text: string }) {
  const { c } = useTheme();
  const { gutter } = useLayout();
  return <Text style={[font(type.subheadline), { color: c.text2, marginHorizontal: gutter }]}>{text}</Text>;
}

/** A photo as it was taken; the top of its page shows a part. On a TV the focus leads to it. */
export function WholePicture({ item }: { item: BaseItemDto }) {
  const { contentWidth, height, gutter } = useLayout();
  const aspectRatio = item.PrimaryImageAspectRatio || 1.5;
  const width = Math.min(contentWidth - 2 * gutter, Math.round(0.85 * height * aspectRatio));
  const picture = (
    <ItemImage
      item={item}
      variant="poster"
      width={width}
      aspectRatio={aspectRatio}
      rounded={radius.md}
      hideArtTitle
    />
  );
  return (
    <Block>
      <TvHeroFrame style={{ alignItems: 'center' }}>
        {isTV ? (
          <Touchable radius={radius.md} accessibilityLabel={item.Name ?? 'Photo'}>
            {picture}
          </Touchable>
        ) : (
          picture
        )}
      </TvHeroFrame>
    </Block>
  );
}

const CAST_MAX = 30;

/** Who made it, and what resembles it. */
export function CastAndSimilar({ item, similar = true }: { item: BaseItemDto; similar?: boolean }) {
  const isPartial = use(PartialItem);
  const query = useSimilar(item.Id, similar);
  const offline = useOffline();
  const cast = (item.People ?? []).filter(({ Id }) => Id).slice(0, CAST_MAX);
  return (
    <>
      <ItemRow
        title="Cast & crew"
        shape="circle"
        items={cast.map(personToItem)}
        isLoading={isPartial}
        tileSubtitle={({ Overview }) => Overview ?? null}
      />
      {similar && (query.data || !offline) && (
        <ItemRow
          title="More like this"
          shape={shapeForList(query.data ?? [], heroLayout(item) === 'square' ? 'square' : 'poster')}
          items={query.data}
          isLoading={query.isLoading}
          error={query.error}
          onRetry={() => void query.refetch()}
        />
      )}
    </>
  );
}
