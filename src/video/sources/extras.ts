import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { filesOfFilm } from '@/api/filmFiles';
import { type FilmFile, isInFiles } from '@/api/filmPlaces';
import { getMediaSegments, getNextEpisode } from '@/api/playback';
import { wait } from '@/basics/wait';
import type { PlayContext } from '@/playback/context';
import { normalizeSegments } from '@/playback/skipRules';
import type { NowPlaying } from '@/playback/store';
import type { Furnish } from '../source';
import type { FileRequest } from './filmFile';
import type { PlannedTitle } from './planning';

const ASK_AGAIN_MS = 30_000;

/** `film`: the files that the title lies in. */
export async function followingEpisode(
  { api, scope: { userId } }: PlayContext,
  item: BaseItemDto,
  film?: FilmFile,
): Promise<BaseItemDto | null> {
  const [title = item] = film?.files ?? [];
  return title.Type === 'Episode' ? getNextEpisode(api, userId, title) : null;
}

/** What a title can do without at first: its skippable parts, and what follows it when nothing was queued. */
export async function fetchExtras(
  context: PlayContext,
  item: BaseItemDto,
  { plan, source }: PlannedTitle,
  { queue = [], film }: FileRequest,
  furnish: Furnish,
): Promise<void> {
  const { api, scope } = context;
  // A version has marks of its own, under its own id.
  if (source.HasSegments !== false)
    void getMediaSegments(api, plan.mediaSourceId).then((segments) =>
      furnish({ segments: normalizeSegments(segments) }),
    );

  /** Its other files couldn't be had before. */
  const isUnsettled = !film && isInFiles(item);
  async function whatFollows(): Promise<Partial<NowPlaying>> {
    const files = isUnsettled ? await filesOfFilm(api, scope.userId, item) : [];
    if (files[1]) return { queue: [...files.slice(1), ...queue], next: files[1], film: { files, at: 0 } };
    return queue.length ? {} : { next: await followingEpisode(context, item, film) };
  }
  // A bad line must not end the evening after one episode.
  for (let isOn = isUnsettled || !queue.length; isOn; ) {
    try {
      furnish(await whatFollows());
      return;
    } catch {
      await wait(ASK_AGAIN_MS);
      isOn = furnish({});
    }
  }
}
