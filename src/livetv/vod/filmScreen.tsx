import { useEnsureTitle, useVodInfo, useVodLists, useVodTitle, vod } from '@/iptv/vod/hooks';
import { playedFractionOf, positionOf, resumeAt } from '@/iptv/vod/lists';
import type { VodInfo, VodTitle } from '@/iptv/vod/records';
import type { VodEntry } from '@/iptv/vod/store';
import { formatClockSeconds } from '@/ui/format';
import { playFilm } from '../playing';
import { startOver, useFavouriteAction, VodDetail } from './detail';
import { MissingTitle } from './missingTitle';
import { NoProvider } from './pageParts';
import { useVodProvider } from './provider';

/** A film that is in no list that is loaded, as its details tell it. */
function filmOf(id: string, info: VodInfo | null): VodTitle | null {
  if (!info?.name) return null;
  const { name, ext } = info;
  return { id, name, categoryId: '', ...(/^\d+$/.test(id) && { streamId: Number(id) }), ...(ext && { ext }) };
}

export function FilmDetailScreen({ id, providerId }: { id: string; providerId?: string }) {
  const provider = useVodProvider(providerId);
  return provider ? <Film id={id} providerId={provider.id} /> : <NoProvider kind="film" />;
}

function Film({ id, providerId }: { id: string; providerId: string }) {
  const listed = useVodTitle(providerId, 'film', id);
  const details = useVodInfo(providerId, 'film', id);
  const listStatus = useEnsureTitle(providerId, 'film', !listed);
  const film = listed ?? filmOf(id, details.data);
  if (film) return <FilmPage providerId={providerId} film={film} details={details} />;

  const problem = () => {
    if (details.status === 'error') return details.error ?? 'This film did not load.';
    if (details.status !== 'ready') return null;
    if (listStatus === 'error') return 'This film did not load.';
    return listStatus === 'ready' ? "This film is not in the provider's list any more." : null;
  };
  return (
    <MissingTitle
      kind="film"
      problem={problem()}
      onRetry={() => void vod.reloadInfo(providerId, 'film', id)}
    />
  );
}

type FilmPageProps = { providerId: string; film: VodTitle; details: VodEntry<VodInfo | null> };

function FilmPage({ providerId, film, details }: FilmPageProps) {
  const lists = useVodLists(providerId);
  const favourite = useFavouriteAction(providerId, 'film', {
    ...film,
    poster: film.poster ?? details.data?.poster,
  });
  const start = resumeAt(lists, 'film', film.id);
  const play = (from: number) => playFilm(providerId, film, details.data, from);
  return (
    <VodDetail
      kind="film"
      title={film}
      details={details}
      failure="The details did not load."
      primary={{
        label: start > 0 ? `Resume ${formatClockSeconds(Math.floor(start))}` : 'Play',
        progress: playedFractionOf(positionOf(lists, 'film', film.id)),
        onPress: () => play(start),
      }}
      actions={[...(start > 0 ? [startOver(() => play(0))] : []), favourite]}
    />
  );
}
