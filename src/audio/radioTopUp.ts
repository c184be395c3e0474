import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useSessionStore } from '@/accounts/session';
import { getItem } from '@/api/browse';
import { getOnDemandRadio } from '@/api/onDemand';
import { getAudioTracks, getInstantMix } from '@/api/songs';
import { diag, shortId } from '@/basics/diag';
import { isCatalogSong } from '@/downloads/links';
import { isOffline } from '@/net/reachability';
import { playContext } from '@/playback/context';
import { controlGate, queueGate } from '@/playback/groupGates';
import { usePlaybackSettings } from '@/settings/playback';
import type { Following } from './following';
import { appendAutoplay } from './queue';
import { pickRadio, RADIO_BATCH, radioPluginSeeds, radioSeeds, radioWanted, rememberPlayed } from './radio';
import { type SlimItem, slimItem } from './slimItem';
import type { Standing } from './standing';
import { audioState } from './store';

const lastKey = () => audioState().queue.entries.at(-1)?.key ?? null;

/** "Autoplay similar music": asks the server for more songs before the queue runs out. */
export class RadioTopUp {
  /** For which last entry the server is being asked, and whether that brought songs. */
  private running: { tail: string; done: Promise<boolean> } | null = null;
  /** It isn't asked twice for the same one. */
  private tried: string | null = null;
  private recent: string[] = [];

  constructor(
    private readonly at: Standing,
    private readonly following: Following,
  ) {}

  heard({ Id }: SlimItem): void {
    this.recent = rememberPlayed(this.recent, Id);
  }
  tryAgain(): void {
    this.tried = null;
  }

  private get wanted(): boolean {
    const { queue, longForm } = audioState();
    return radioWanted(queue, {
      enabled: usePlaybackSettings.getState().autoplaySimilar,
      longForm,
      together: this.at.shared !== null || controlGate.active || queueGate.locked !== null,
    });
  }

  /** Whether songs were added. */
  async extend(): Promise<boolean> {
    const tail = lastKey();
    if (tail && this.running?.tail === tail) return this.running.done;
    const { session } = useSessionStore.getState();
    if (!tail || !session || tail === this.tried || isOffline() || !this.wanted) return false;
    const { entries, index } = audioState().queue;
    diag('music', 'radio-ask', { tail: shortId(tail), length: entries.length, index });
    this.tried = tail;
    const run = { tail, done: this.ask(tail) };
    this.running = run;
    const added = await run.done;
    if (this.running === run) this.running = null;
    return added;
  }

  private async ask(tail: string): Promise<boolean> {
    const { api } = playContext();
    const { queue } = audioState();
    const isStale = () => lastKey() !== tail || !this.wanted;
    const offer = (items: BaseItemDto[]): boolean => {
      if (isStale()) return false;
      const songs = pickRadio(items, audioState().queue, this.recent);
      diag('music', 'radio-answer', { mix: items.length, songs: songs.length });
      this.following.changeQueue(appendAutoplay(audioState().queue, songs.map(slimItem)));
      return songs.length > 0;
    };

    let failed = false;
    try {
      if (
        await this.offerSimilar(
          radioSeeds(queue, (item) => !isCatalogSong(item)),
          offer,
        )
      )
        return true;
    } catch {
      failed = true;
    }
    if (isStale()) return false;
    const more = await getOnDemandRadio(api, radioPluginSeeds(queue), 2 * RADIO_BATCH);
    if (more) return offer(more);
    if (failed) {
      diag('music', 'radio-failed');
      if (this.tried === tail) this.tried = null;
    }
    return false;
  }

  /** Of a seed without genres the server makes a mix of all its libraries: its artist's own songs fit better. */
  private async offerSimilar(
    seeds: BaseItemDto[],
    offer: (items: BaseItemDto[]) => boolean,
  ): Promise<boolean> {
    const { api, scope } = playContext();
    let hasGenres = false;
    for (const seed of seeds) {
      const { Genres } = seed.Genres?.length ? seed : await getItem(api, scope.userId, seed.Id ?? '');
      if (!Genres?.length) continue;
      hasGenres = true;
      if (offer(await getInstantMix(api, scope.userId, seed))) return true;
    }
    const artist = seeds.find(({ Type }) => Type === 'MusicArtist');
    return !hasGenres && !!artist && offer(await getAudioTracks(api, scope.userId, artist));
  }
}
