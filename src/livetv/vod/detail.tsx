import { ActivityIndicator, Text } from 'react-native';
import { type PageBelow, PartialItem } from '@/details/page';
import { type PlainAction, PlainDetail, type PlainDetailProps } from '@/details/plainDetail';
import { useVodLists, vod } from '@/iptv/vod/hooks';
import { isVodFavourite } from '@/iptv/vod/lists';
import type { VodInfo, VodKind, VodTitle } from '@/iptv/vod/records';
import type { VodEntry } from '@/iptv/vod/store';
import { font } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { type } from '@/theme/tokens';
import { toast } from '@/ui/toast';
import { creditsOf, factsOf } from './texts';

type VodDetailProps = Pick<PlainDetailProps, 'primary' | 'actions'> & {
  kind: VodKind;
  title: VodTitle;
  details: VodEntry<VodInfo | null>;
  /** What did not load when the details fail. */
  failure: string;
  /** What there is to say once they are there. */
  note?: string | null;
};

/** The page of a provider's film or show. */
export function VodDetail<Row>({
  kind,
  title,
  details: { data: info, status, error },
  failure,
  note,
  ...page
}: VodDetailProps & PageBelow<Row>) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const hasFailed = !info && status === 'error';
  // A playlist has no details that could still come.
  const isLoading = !info && !hasFailed && !title.url && !title.episodes;
  const told = hasFailed ? [failure, error].filter(Boolean).join(' ') : note;
  return (
    <PartialItem value={isLoading}>
      <PlainDetail
        kind={kind}
        id={title.id}
        title={title.name}
        poster={title.poster ?? info?.poster}
        backdrop={isLoading ? undefined : (info?.backdrop ?? null)}
        lines={factsOf(kind, title, info)}
        overview={info?.plot ?? title.plot}
        credits={creditsOf(info)}
        status={
          isLoading ? (
            <ActivityIndicator color={c.text2} style={styles.spinner} />
          ) : (
            !!told && <Text style={styles.told}>{told}</Text>
          )
        }
        {...page}
      />
    </PartialItem>
  );
}

export function useFavouriteAction(
  providerId: string,
  kind: VodKind,
  { id, name, poster }: Pick<VodTitle, 'id' | 'name' | 'poster'>,
): PlainAction {
  const active = isVodFavourite(useVodLists(providerId), kind, id);
  return {
    icon: active ? 'heart.fill' : 'heart',
    label: 'Favourite',
    active,
    onPress() {
      if (vod.toggleFavourite(providerId, { kind, id, name, poster }))
        toast(`${name} is in Favourites`, { icon: 'heart.fill' });
      else toast(`${name} is no longer in Favourites`, { icon: 'heart' });
    },
  };
}

export const startOver = (play: () => void): PlainAction => ({
  key: 'startOver',
  icon: 'arrow.counterclockwise',
  label: 'Start over',
  onPress: play,
});

const makeStyles = createStyles(({ c }) => ({
  spinner: { alignSelf: 'flex-start' },
  told: { ...font(type.subheadline), color: c.text2 },
}));
