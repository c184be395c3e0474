import type { CustomPrefs } from '@/api/prefs';
import { addRecent, toggleFavourite } from '@/iptv/lists';
import {
  dictionary,
  EMPTY_LISTS,
  EMPTY_PROVIDERS,
  type IptvProvider,
  type ProviderSecrets,
  type ProviderSnapshot,
} from '@/iptv/records';
import { meet } from '@/iptv/sync/meet';
import { observe } from '@/iptv/sync/observe';
import { EMPTY_META, type LocalSyncState, type SyncMeta } from '@/iptv/sync/records';
import { EMPTY_VOD_LISTS, withPosition } from '@/iptv/vod/lists';

/** The server's side of it: texts that the last writer leaves. */
export type SyncServer = { prefs: CustomPrefs };

/** A device with nothing but its rules: what its user has, and what it notes for the next look. */
export class SyncedDevice {
  local: LocalSyncState = {
    providers: EMPTY_PROVIDERS,
    secrets: dictionary(),
    lists: dictionary(),
    vod: dictionary(),
  };
  meta: SyncMeta = EMPTY_META;

  constructor(
    readonly name: string,
    readonly now: () => number,
  ) {}

  // What its user does

  #change(change: Partial<LocalSyncState>): void {
    this.local = { ...this.local, ...change };
    this.look();
  }
  providers(change: Partial<ProviderSnapshot>): void {
    this.#change({ providers: { ...this.local.providers, ...change } });
  }
  add(id: string, secrets: ProviderSecrets, record: Partial<IptvProvider> = {}): void {
    const { providers, order } = this.local.providers;
    const provider: IptvProvider = {
      id,
      kind: 'xtream',
      name: id,
      server: 'http://tv',
      userAgent: null,
      hasGuide: true,
      createdAt: this.now(),
      updatedAt: this.now(),
      refreshedAt: null,
      channelCount: 0,
      ...record,
    };
    this.local = { ...this.local, secrets: dictionary(this.local.secrets, { [id]: secrets }) };
    this.providers({
      providers: dictionary(providers, { [id]: provider }),
      order: order.includes(id) ? order : [...order, id],
    });
  }
  remove(id: string): void {
    const { providers, order, startWith } = this.local.providers;
    const { [id]: _record, ...others } = providers;
    this.#forget(id);
    this.providers({
      providers: dictionary(others),
      order: order.filter((other) => other !== id),
      startWith: startWith === id ? null : startWith,
    });
  }
  #forget(id: string): void {
    const drop = <T>({ [id]: _gone, ...others }: Readonly<Record<string, T>>) => dictionary(others);
    const { secrets, lists, vod } = this.local;
    this.local = { ...this.local, secrets: drop(secrets), lists: drop(lists), vod: drop(vod) };
  }
  heart(id: string, channel: string): void {
    const lists = this.local.lists[id] ?? EMPTY_LISTS;
    const snap = { id: channel, name: `${channel} on ${this.name}`, group: '' };
    const toggled = toggleFavourite(lists, channel, snap);
    this.#change({ lists: dictionary(this.local.lists, { [id]: toggled }) });
  }
  zap(id: string, channel: string): void {
    const lists = addRecent(this.local.lists[id] ?? EMPTY_LISTS, channel, this.now());
    this.#change({ lists: dictionary(this.local.lists, { [id]: lists }) });
  }
  /** Begun anew, a film loses its place. */
  watch(id: string, film: string, position: number): void {
    const entry = { kind: 'film', id: film, position, duration: 9000, title: film } as const;
    const lists = withPosition(this.local.vod[id] ?? EMPTY_VOD_LISTS, entry, this.now());
    this.#change({ vod: dictionary(this.local.vod, { [id]: lists }) });
  }
  /** What a backup brings to another device: everything but the secrets. */
  loseLogins(): void {
    this.#change({ secrets: dictionary() });
  }

  // What it does by itself

  look(): void {
    this.meta = observe(this.meta, this.local, this.now());
  }
  /** Gives the texts that it would write; the same ones when it has nothing to write. */
  meet(prefs: CustomPrefs): CustomPrefs {
    const { plan, meta, prefs: wanted } = meet(this.local, this.meta, prefs, this.now());
    if (!plan) return wanted;
    for (const id of plan.removed) this.#forget(id);
    this.local = {
      providers: plan.providers,
      secrets: dictionary(this.local.secrets, plan.secrets),
      lists: dictionary(this.local.lists, plan.lists),
      vod: dictionary(this.local.vod, plan.vod),
    };
    this.meta = meta;
    return wanted;
  }
  /** Tells whether it wrote anything. */
  sync(server: SyncServer): boolean {
    const before = server.prefs;
    server.prefs = this.meet(before);
    return server.prefs !== before;
  }

  /** What its user sees, without what is the device's own. */
  get shown() {
    const { providers, secrets, lists, vod } = this.local;
    return providers.order.map((id) => ({
      id,
      name: providers.providers[id]?.name,
      login: { ...secrets[id] },
      favourites: lists[id]?.favourites ?? [],
      recents: lists[id]?.recents.map((recent) => recent.id) ?? [],
      positions: Object.fromEntries(
        Object.entries(vod[id]?.positions ?? {}).map(([key, { position }]) => [key, position]),
      ),
      startsHere: providers.startWith === id,
    }));
  }
}
