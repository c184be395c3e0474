import { pathOfUrl } from '../addresses';
import { hashId } from '../m3u';
import type { IptvChannel } from '../records';
import { parseEpisodeName } from './episodes';
import { extOfUrl, given, splitTitleYear } from './fields';
import type { M3uVod, VodCategory, VodEpisode, VodTitle } from './records';

// Playlists mix channels, films and episodes. Their addresses tell them apart.

const FILM_FILES = new Set('mp4 mkv avi mov m4v wmv flv webm mpg mpeg divx'.split(' '));

function classifyM3uUrl(url: string | undefined): 'live' | 'film' | 'episode' {
  const path = pathOfUrl(url ?? '').toLowerCase();
  if (path.includes('/series/')) return 'episode';
  return path.includes('/movie/') || FILM_FILES.has(path.slice(path.lastIndexOf('.') + 1)) ? 'film' : 'live';
}

class Categories {
  private readonly byId = new Map<string, VodCategory>();

  idOf(group: string): string {
    const id = group ? `m:${hashId(group)}` : 'm:other';
    if (!this.byId.has(id)) this.byId.set(id, { id, name: group || 'Other' });
    return id;
  }
  list = (): VodCategory[] => [...this.byId.values()];
}

type GrowingSeries = VodTitle & { episodes: VodEpisode[] };

/** Sorts the entries of a playlist. It may be given them in pieces. */
export class M3uSplitter {
  readonly live: IptvChannel[] = [];
  private readonly films: VodTitle[] = [];
  private readonly series = new Map<string, GrowingSeries>();
  private readonly filmCategories = new Categories();
  private readonly seriesCategories = new Categories();

  add(channels: readonly IptvChannel[]): void {
    for (const channel of channels) {
      const { url, name } = channel;
      const kind = classifyM3uUrl(url);
      if (!url || kind === 'live') {
        this.live.push(channel);
        continue;
      }
      const episode = kind === 'episode' ? parseEpisodeName(name) : null;
      if (episode) this.addEpisode(channel, url, episode);
      else
        this.films.push(
          given({
            id: channel.id,
            ...splitTitleYear(name),
            url,
            categoryId: this.filmCategories.idOf(channel.group),
            poster: channel.logo,
            ext: extOfUrl(url),
          }),
        );
    }
  }

  private addEpisode(
    { id, group, logo }: IptvChannel,
    url: string,
    { series: name, season, number, title }: NonNullable<ReturnType<typeof parseEpisodeName>>,
  ): void {
    const key = `${group}|${name.toLowerCase()}`;
    let series = this.series.get(key);
    if (!series) {
      series = given({
        id: `m${hashId(key)}`,
        ...splitTitleYear(name),
        categoryId: this.seriesCategories.idOf(group),
        poster: logo,
        episodes: [],
      });
      this.series.set(key, series);
    }
    const still = logo === series.poster ? undefined : logo;
    series.episodes.push(given({ id, season, number, title, url, ext: extOfUrl(url), still }));
  }

  /** Null when there are channels only. */
  vod(): M3uVod | null {
    if (!this.films.length && !this.series.size) return null;
    for (const { episodes } of this.series.values())
      episodes.sort((a, b) => a.season - b.season || a.number - b.number);
    return {
      films: this.films,
      filmCategories: this.filmCategories.list(),
      series: [...this.series.values()],
      seriesCategories: this.seriesCategories.list(),
    };
  }
}
