import { inOneLine } from '@/together/clip';
import type { TimerHandle } from '@/together/timers';
import { MAX_ID, type Member, type NearbyMessage } from '@/together/wire';
import type { Time } from '../time';

/** A member whose link is gone is waited for so long. */
const AWAY_LIMIT = 120_000;
const MEMBERS_EVERY = 250;
/** Whoever loads for longer is no longer waited for, and follows when ready. */
const LOAD_LIMIT = 20_000;

type Message<T extends NearbyMessage['t']> = Extract<NearbyMessage, { t: T }>;
/** What a new member finds in the room. */
type Found = { itemId: string | null; plays: boolean };

type Entry = {
  member: Member & { buffering: boolean };
  /** Null while it is away. */
  peerId: string | null;
  /** Loads without holding up the others. */
  catchingUp: boolean;
  /** What its version of the app understands. */
  deltas: boolean;
  rooms: boolean;
  away?: TimerHandle;
  loading?: TimerHandle;
};

type Hears = {
  send(message: NearbyMessage, peerIds: readonly string[]): void;
  /** Somebody came, went, or began or ended to load. */
  changed(): void;
};

/** Who is in a room, and whom it waits for. */
export class Roster {
  private readonly entries = new Map<string, Entry>();
  private readonly idOfPeer = new Map<string, string>();
  /** Went without a word, however long ago. */
  private readonly strays = new Set<string>();
  private flushes: TimerHandle | undefined;
  private sent = new Map<string, string>();
  private sentOnlyHost: boolean | null = null;
  onlyHostControls = false;

  constructor(
    private readonly time: Time,
    private readonly on: Hears,
  ) {}

  get list(): Member[] {
    return [...this.entries.values()].map(({ member }) => member);
  }
  /** Without what changes all the time. */
  get wire(): Member[] {
    return this.list.map(({ buffering: _, ...member }) => member);
  }
  get peers(): string[] {
    return [...this.entries.values()].flatMap(({ peerId }) => peerId ?? []);
  }
  idOf = (peerId: string): string | undefined => this.idOfPeer.get(peerId);
  peerOf = (id: string): string | null => this.entries.get(id)?.peerId ?? null;
  nameOf = (id: string): string => this.entries.get(id)?.member.name ?? '';

  /** Somebody may be elsewhere in another room of this session. */
  get hasStrays(): boolean {
    return this.strays.size > 0;
  }

  /** Somebody loads, and the others wait. */
  get isWaitedFor(): boolean {
    return [...this.entries.values()].some(
      ({ member, catchingUp }) => member.buffering && !member.away && !catchingUp,
    );
  }

  /** The old host and his members, all away until they say hello. */
  carryOver(oldHost: string | null, members: readonly Member[]): void {
    if (oldHost) this.strays.add(oldHost);
    for (const member of members) {
      const entry = { peerId: null, catchingUp: false, deltas: true, rooms: true };
      this.entries.set(member.id, { ...entry, member: { ...member, buffering: false, away: true } });
      this.waitFor(member.id);
    }
  }

  private waitFor(id: string): void {
    const entry = this.entries.get(id);
    if (!entry) return;
    this.strays.add(id);
    entry.away = this.time.timers.setTimeout(() => {
      this.forget(id);
      this.strays.add(id);
    }, AWAY_LIMIT);
  }

  private load(id: string, entry: Entry): void {
    this.time.timers.clearTimeout(entry.loading);
    entry.member.buffering = true;
    entry.loading = this.time.timers.setTimeout(() => {
      entry.catchingUp = true;
      if (this.entries.get(id) === entry) this.on.changed();
    }, LOAD_LIMIT);
  }

  /** Returns the member's id. The change is still to be told. */
  hello(peerId: string, hello: Message<'hello'>, { itemId, plays }: Found): string {
    const { timers } = this.time;
    const { memberId } = hello;
    // Everyone is told it again and again.
    const id = memberId && memberId.length <= MAX_ID ? memberId : peerId;
    // One link is one member, whatever it calls itself.
    const before = this.idOf(peerId);
    if (before !== undefined && before !== id) this.forget(before);
    const old = this.entries.get(id);
    timers.clearTimeout(old?.away);
    timers.clearTimeout(old?.loading);
    if (old?.peerId) this.idOfPeer.delete(old.peerId);
    const entry: Entry = {
      member: {
        id,
        name: inOneLine(hello.name) || 'Guest',
        local: itemId !== null && hello.have.includes(itemId),
        buffering: false,
        joinedAt: old?.member.joinedAt ?? this.time.now(),
        canHost: hello.canHost ?? false,
        maker: hello.maker ?? false,
        away: false,
      },
      peerId,
      // Whoever comes while the others watch must not stop them.
      catchingUp: plays,
      deltas: hello.deltas ?? false,
      rooms: hello.rooms ?? false,
    };
    this.entries.set(id, entry);
    this.idOfPeer.set(peerId, id);
    this.strays.delete(id);
    if (itemId !== null) this.load(id, entry);
    return id;
  }

  report(peerId: string, report: Message<'buffering'>): void {
    const entry = this.entries.get(this.idOf(peerId) ?? '');
    if (!entry) return;
    const { buffering, local, noMedia = false, server, canHost } = report;
    if (!buffering) {
      this.time.timers.clearTimeout(entry.loading);
      entry.catchingUp = false;
    }
    const { noMedia: _, ...member } = entry.member;
    entry.member = {
      ...member,
      buffering: buffering && !noMedia,
      local,
      ...(server !== undefined && { server }),
      ...(canHost !== undefined && { canHost }),
      ...(noMedia && { noMedia }),
    };
    this.tell();
  }

  /** The link is gone; the member may come back. */
  lost(peerId: string): void {
    const id = this.idOf(peerId);
    const entry = this.entries.get(id ?? '');
    this.idOfPeer.delete(peerId);
    if (!id || !entry) return;
    entry.peerId = null;
    entry.member = { ...entry.member, away: true, buffering: false };
    this.waitFor(id);
    this.tell();
  }

  forget(id: string): void {
    this.strays.delete(id);
    const entry = this.entries.get(id);
    if (!entry) return;
    this.time.timers.clearTimeout(entry.away);
    this.time.timers.clearTimeout(entry.loading);
    if (entry.peerId) this.idOfPeer.delete(entry.peerId);
    this.entries.delete(id);
    this.tell();
  }

  /** The room plays something else, or nothing. Gives those whose app can't follow. */
  switched(hasMedia: boolean): { id: string; peerId: string }[] {
    const outdated: { id: string; peerId: string }[] = [];
    for (const [id, entry] of this.entries) {
      if (entry.peerId && !entry.rooms) outdated.push({ id, peerId: entry.peerId });
      const { noMedia: _, ...member } = entry.member;
      this.time.timers.clearTimeout(entry.loading);
      entry.catchingUp = false;
      entry.member = { ...member, buffering: false };
      if (hasMedia && entry.peerId) this.load(id, entry);
    }
    return outdated;
  }

  // Telling the members of each other

  tell(): void {
    this.flushes ??= this.time.timers.setTimeout(() => {
      this.flushes = undefined;
      this.flush();
    }, MEMBERS_EVERY);
    this.on.changed();
  }

  private flush(): void {
    const { onlyHostControls } = this;
    const texts = new Map(this.wire.map((member) => [member.id, JSON.stringify(member)]));
    const upsert = this.wire.filter(({ id }) => texts.get(id) !== this.sent.get(id));
    const gone = [...this.sent.keys()].filter((id) => !texts.has(id));
    const isSame = !upsert.length && !gone.length && onlyHostControls === this.sentOnlyHost;
    this.sent = texts;
    this.sentOnlyHost = onlyHostControls;
    if (isSame) return;
    const peersWith = (takesDeltas: boolean) =>
      [...this.entries.values()].flatMap(({ deltas, peerId }) =>
        peerId && deltas === takesDeltas ? peerId : [],
      );
    const members = this.wire.map((member) => ({ ...member, buffering: false }));
    this.on.send({ t: 'memberDelta', upsert, gone, onlyHostControls }, peersWith(true));
    this.on.send({ t: 'members', members, onlyHostControls }, peersWith(false));
  }

  dispose(): void {
    const { timers } = this.time;
    timers.clearTimeout(this.flushes);
    for (const { away, loading } of this.entries.values()) {
      timers.clearTimeout(away);
      timers.clearTimeout(loading);
    }
  }
}
