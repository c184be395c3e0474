import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { sameServerId } from '@/accounts/addresses';
import { getApi } from '@/accounts/client';
import { describeError } from '@/accounts/errors';
import { type Session, useSessionStore } from '@/accounts/session';
import { isSocketOpen, onSocketOpen, type SocketMessage } from '@/api/socket';
import { askGroup, createGroup, getGroups, subscribeGroups } from '@/api/syncPlay';
import { createGate } from '@/net/gates';
import { playerState } from '@/playback/store';
import { nearby, type SyncPlay } from '@/together/controllers';
import { IDLE } from '@/together/phase';
import {
  type GroupCommand,
  type GroupInfo,
  groupView,
  type PlayQueueUpdate,
  withUserJoined,
  withUserLeft,
} from '@/together/serverGroups';
import { setSyncPlayView, setTogether, togetherState } from '@/together/store';
import { toast } from '@/ui/toast';
import { realTime, type Time } from '../time';
import { GroupMember } from './member';
import { type NewQueue, queueOfItem, queueOfMusic } from './newQueue';
import type { Line } from './standing';

/** The server tells only open sockets who joined, and only once. */
const HEARD_WITHIN_MS = 1500;
/** Each new try lets a group that plays wait for this device: only one's own new group is asked for more often. */
const TRIES = { create: 5, join: 1 };
const REJOINS_EVERY_MS = 10_000;

type Find = (account: Line) => Promise<NewQueue>;
type Answer = 'in' | 'refused' | 'silent';
/** The group that is being joined. `brings`: a list follows. */
type Ask = { groupId: string | null; brings: boolean; said: Answer; tell(answer: Answer): void };

const plainId = (id: unknown) => String(id).replaceAll('-', '').toLowerCase();
const warn = (text: string) => toast(text, { icon: 'exclamationmark.triangle' });

/** Groups of the signed-in account's server: which there are, and this device's way in and out. */
export class SyncPlayController implements SyncPlay {
  private line: Line | null = null;
  private member: GroupMember | null = null;
  private ask: Ask | null = null;
  /** Of several wishes to be in or out only the last one counts. */
  private readonly wishes = createGate();
  private readonly lists = createGate();
  /** Joining and leaving happen one after the other. */
  private turn: Promise<unknown> = Promise.resolve();
  private unlisten = () => {};
  private rejoinedAt = Number.NEGATIVE_INFINITY;
  private isRejoining = false;

  constructor(private readonly time: Time = realTime) {
    useSessionStore.subscribe(({ session }) => this.follow(session));
  }

  // What there is

  async refreshGroups(): Promise<void> {
    const line = this.lineNow();
    if (!line) return;
    const look = this.lists.begin();
    setSyncPlayView({ loading: true, error: null });
    try {
      const groups = (await getGroups(line.api)).flatMap((info) => groupView(info) ?? []);
      if (this.lists.current(look)) setSyncPlayView({ groups, loading: false });
    } catch (failure) {
      if (this.lists.current(look)) setSyncPlayView({ loading: false, error: describeError(failure).title });
    }
  }

  // In and out

  async create(item: BaseItemDto | null): Promise<void> {
    await this.open(item && ((account) => queueOfItem(account, item)));
  }

  async createForAudio(): Promise<void> {
    const plays = playerState().now?.kind === 'audio';
    await this.open(plays ? (account) => queueOfMusic(account, null) : null);
  }

  private async open(find: Find | null): Promise<void> {
    const name = `${useSessionStore.getState().session?.userName}'s group`;
    const isIn = await this.enter((line) => createGroup(line.api, name), TRIES.create, find !== null);
    if (!isIn || !find) return;
    await this.member?.play(find).catch((failure) => this.fail(failure));
  }

  async join(groupId: string): Promise<void> {
    await this.enter(
      async ({ api }) => {
        await askGroup(api, 'Join', { GroupId: groupId });
        return groupId;
      },
      TRIES.join,
      false,
    );
  }

  async leave(): Promise<void> {
    const { line } = this;
    if (!line || !(this.member || this.ask)) return;
    this.giveUp();
    await this.inTurn(async () => {
      await askGroup(line.api, 'Leave').catch(() => {});
      // Not earlier: whose line closes is put out, and then may not leave any more.
      this.unlisten();
    });
  }

  async playInGroup(item: BaseItemDto): Promise<void> {
    await this.member?.play((account) => queueOfItem(account, item)).catch((failure) => this.fail(failure));
  }
  async next(): Promise<void> {
    await this.member?.steps.next().catch(() => {});
  }
  async previous(): Promise<void> {
    await this.member?.steps.previous().catch(() => {});
  }

  private inTurn<T>(work: () => Promise<T>): Promise<T> {
    const run = this.turn.then(work);
    this.turn = run.catch(() => {});
    return run;
  }

  /** `request` gives the id of the group. */
  private enter(request: (line: Line) => Promise<string>, tries: number, brings: boolean): Promise<boolean> {
    const wish = this.wishes.begin();
    return this.inTurn(async () => {
      const line = this.lineNow();
      if (!line || !this.wishes.current(wish)) return false;
      const ask: Ask = { groupId: null, brings, said: 'silent', tell() {} };
      this.ask = ask;
      try {
        if (togetherState().mode === 'nearby') await nearby().stopAll();
        await this.listen(line);
        ask.groupId = plainId(await request(line));
        const answer = await this.hearOf(ask, line, tries);
        if (answer === 'silent') {
          await askGroup(line.api, 'Leave').catch(() => {});
          throw new Error('Request failed');
        }
        return answer === 'in' && this.wishes.current(wish);
      } catch (failure) {
        if (this.wishes.current(wish)) this.fail(failure);
        return false;
      } finally {
        if (this.ask === ask) this.ask = null;
        if (!this.member && !this.ask) this.unlisten();
      }
    });
  }

  private async hearOf(ask: Ask, { api }: Line, tries: number): Promise<Answer> {
    for (let left = tries; this.ask === ask; left--) {
      const answer = await this.answerTo(ask);
      if (answer !== 'silent' || !left) return answer;
      await askGroup(api, 'Join', { GroupId: ask.groupId ?? undefined });
    }
    return 'refused';
  }

  private answerTo(ask: Ask): Answer | Promise<Answer> {
    if (this.member?.groupId === ask.groupId) return 'in';
    if (ask.said !== 'silent') return ask.said;
    const { timers } = this.time;
    return new Promise((resolve) => {
      const limit = timers.setTimeout(() => resolve('silent'), HEARD_WITHIN_MS);
      ask.tell = (answer) => {
        timers.clearTimeout(limit);
        resolve(answer);
      };
    });
  }

  /** To whoever waits to be let in. */
  private answer(said: Answer): void {
    if (!this.ask) return;
    this.ask.said = said;
    this.ask.tell(said);
  }

  private fail(failure: unknown): void {
    const { title } = describeError(failure);
    setSyncPlayView({ error: title });
    warn(title);
  }

  /** The group is over for this device, whatever the server thinks. */
  private end(): void {
    this.giveUp();
    this.unlisten();
  }

  private giveUp(): void {
    this.wishes.cancel();
    this.answer('refused');
    this.ask = null;
    this.drop();
  }

  private drop(): void {
    this.member?.close();
    this.member = null;
    setSyncPlayView({ group: null });
    if (togetherState().mode === 'syncplay')
      setTogether({ mode: 'none', sync: null, waiting: false, item: null });
  }

  // The line to the server

  private lineNow(): Line | null {
    const { session } = useSessionStore.getState();
    if (!session) return null;
    const { serverUrl, serverId, userId, key } = session;
    const api = getApi(serverUrl, key);
    if (this.line?.api !== api) this.line = { api, serverId, userId };
    return this.line;
  }

  /** Somebody else signed in here, or nobody is: his group is left as far as that still can be. */
  private follow(session: Session | null): void {
    const { line } = this;
    if (!line || !(this.member || this.ask)) return;
    const isSame = session?.userId === line.userId && sameServerId(session.serverId, line.serverId);
    if (isSame && getApi(session.serverUrl, session.key) === line.api) return;
    void this.leave();
  }

  /** Settles when the server's messages arrive, or may be too late. */
  private async listen({ api }: Line): Promise<void> {
    if (!this.member) {
      const end = subscribeGroups(api, (message) => this.hear(message));
      const stop = onSocketOpen(api, () => void this.lineIsBack());
      this.unlisten = () => {
        end();
        stop();
        this.unlisten = () => {};
      };
    }
    if (isSocketOpen(api)) return;
    const { timers } = this.time;
    await new Promise<void>((resolve) => {
      const stop = onSocketOpen(api, () => finish());
      const limit = timers.setTimeout(() => finish(), HEARD_WITHIN_MS);
      const finish = () => {
        stop();
        timers.clearTimeout(limit);
        resolve();
      };
    });
  }

  private hear({ MessageType, Data }: SocketMessage): void {
    if (MessageType === 'SyncPlayCommand') this.member?.command((Data ?? {}) as GroupCommand);
    else {
      const update = (Data ?? {}) as { Type?: string; Data?: unknown };
      this.updated(update.Type, update.Data);
    }
  }

  private updated(type: string | undefined, data: unknown): void {
    const { group } = togetherState().syncplay;
    const name = typeof data === 'string' && data ? data : null;
    switch (type) {
      case 'GroupJoined':
        this.joined(data as GroupInfo);
        return;
      case 'UserJoined':
      case 'UserLeft': {
        const hasJoined = type === 'UserJoined';
        toast(`${name ?? 'Someone'} ${hasJoined ? 'joined' : 'left'} the group`, { icon: 'person.2.fill' });
        if (group) setSyncPlayView({ group: hasJoined ? withUserJoined(group, name) : withUserLeft(group) });
        void this.member?.refresh();
        return;
      }
      case 'StateUpdate': {
        const { State } = (data ?? {}) as { State?: string };
        if (State) this.member?.showState(State);
        return;
      }
      case 'PlayQueue':
        this.member?.queueCame(data as PlayQueueUpdate);
        return;
      case 'GroupLeft':
        // Whoever joins another group is told of the old one first.
        if (this.member && plainId(data) === this.member.groupId) this.leftBehind();
        return;
      case 'NotInGroup':
        void this.rejoin();
        return;
      case 'LibraryAccessDenied':
        toast('You cannot play what this group plays.', { icon: 'lock.fill' });
        this.refused();
        return;
      case 'GroupDoesNotExist':
        toast('The group does not exist any more.');
        this.refused();
    }
  }

  private joined(info: GroupInfo): void {
    const group = groupView(info);
    const { line, ask } = this;
    if (!group || !line || !(ask || this.member)) return;
    this.isRejoining = false;
    const groupId = plainId(group.id);
    if (this.member?.groupId === groupId) this.member.joinedAgain();
    else {
      this.member?.close();
      this.member = new GroupMember(line, groupId, this.time, ask?.brings ?? false);
      setTogether({ mode: 'syncplay', role: null, phase: IDLE, notice: null, item: null });
    }
    setSyncPlayView({ group, error: null });
    this.answer('in');
  }

  private leftBehind(): void {
    if (this.ask) this.drop();
    else this.end();
  }

  /** Who is refused by another group stays in his own. */
  private refused(): void {
    if (this.ask && !this.isRejoining) this.answer('refused');
    else this.end();
  }

  private async lineIsBack(): Promise<void> {
    const { member } = this;
    await member?.ping();
    // While the line was down the group may have gone elsewhere.
    if (member === this.member && !this.isRejoining) await member?.settle();
  }

  /** When the line breaks the server takes a member out at once, and says so only to whoever asks. */
  private async rejoin(): Promise<void> {
    const { member, line } = this;
    if (!member || !line || this.isRejoining) return;
    const now = this.time.now();
    if (now - this.rejoinedAt < REJOINS_EVERY_MS) {
      this.end();
      return;
    }
    this.rejoinedAt = now;
    this.isRejoining = true;
    try {
      await askGroup(line.api, 'Join', { GroupId: member.groupId });
    } catch {
      // The next ping finds out.
      this.isRejoining = false;
    }
  }
}

let controller: SyncPlayController | null = null;
export function syncPlayController(): SyncPlayController {
  controller ??= new SyncPlayController();
  return controller;
}
