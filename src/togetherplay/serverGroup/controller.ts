import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { sameServerId } from '@/accounts/addresses';
import { type ApiClient, getApi } from '@/accounts/client';
import { describeError } from '@/accounts/errors';
import { type Session, useSessionStore } from '@/accounts/session';
import { onSocketOpen, type SocketMessage } from '@/api/socket';
import { askGroup, createGroup, subscribeGroups } from '@/api/syncPlay';
import { createGate } from '@/net/gates';
import { isPlayerTaken, playerState } from '@/playback/store';
import { nearby, type SyncPlay } from '@/together/controllers';
import { nameAfter } from '@/together/groupName';
import { IDLE } from '@/together/phase';
import { type GroupInfo, groupView } from '@/together/serverGroups';
import { pastLobby, setSyncPlayView, setTogether, togetherState } from '@/together/store';
import { toast, toastWarning } from '@/ui/toast';
import { createLane } from '../lane';
import { realTime, type Time } from '../time';
import { type Arrival, Entrance, plainId } from './entrance';
import { fetchGroups } from './groupList';
import { type GroupListener, hearMessage } from './groupMessages';
import { findAgain, goOnWith, lookAgain, onOtherTitle } from './lostGroup';
import { GroupMember } from './member';
import { type NewQueue, queueOfItem, queueOfMusic } from './newQueue';
import type { Line } from './standing';

const TRIES = { create: 5, join: 1 };
const REJOINS_EVERY_MS = 10_000;

type Find = (account: Line) => Promise<NewQueue>;

const userNameNow = () => useSessionStore.getState().session?.userName ?? '';

/** Groups of the signed-in account's server: which there are, and this device's way in and out. */
export class SyncPlayController implements SyncPlay, GroupListener {
  private line: Line | null = null;
  private member: GroupMember | null = null;
  private entrance: Entrance | null = null;
  /** Of several wishes to be in or out only the last one counts. */
  private readonly wishes = createGate();
  /** Joining and leaving happen one after the other. */
  private readonly inTurn = createLane();
  private unlisten = () => {};
  private rejoinedAt = Number.NEGATIVE_INFINITY;
  private isRejoining = false;

  constructor(private readonly time: Time = realTime) {
    useSessionStore.subscribe(({ session }) => this.follow(session));
  }

  async refreshGroups(): Promise<void> {
    const line = this.lineNow();
    if (line) await fetchGroups(line.api);
  }

  // In and out

  async create(item: BaseItemDto | null): Promise<void> {
    await this.open(item && ((account) => queueOfItem(account, item)));
  }

  async createForAudio(): Promise<void> {
    const plays = playerState().now?.kind === 'audio';
    await this.open(plays ? (account) => queueOfMusic(account, null) : null);
  }

  private async open(find: Find | null, name = `${userNameNow()}'s group`): Promise<void> {
    const isIn = await this.enter((api) => createGroup(api, name), TRIES.create, {
      isOwn: true,
      brings: find !== null,
    });
    if (isIn && find) await this.bring(find);
  }

  async join(groupId: string): Promise<void> {
    const ask = (api: ApiClient) => askGroup(api, 'Join', { GroupId: groupId }).then(() => groupId);
    await this.enter(ask, TRIES.join, { isOwn: false, brings: false });
  }

  async leave(): Promise<void> {
    const { line, member, entrance } = this;
    // A lost group is no longer looked for, either.
    this.giveUp();
    if (!line || !(member || entrance)) return;
    await this.inTurn(async () => {
      await askGroup(line.api, 'Leave').catch(() => {});
      // Not earlier: whose line closes is put out, and then may not leave any more.
      this.unlisten();
    });
  }

  private enter(request: (api: ApiClient) => Promise<string>, tries: number, how: Arrival): Promise<boolean> {
    const wish = this.wishes.begin();
    const isWanted = () => this.wishes.current(wish);
    return this.inTurn(async () => {
      const line = this.lineNow();
      if (!line || !isWanted()) return false;
      if (togetherState().mode === 'nearby') await nearby().stopAll();
      const entrance = new Entrance(line.api, this.time, how);
      this.entrance = entrance;
      if (!this.member) this.listen(line.api);
      try {
        const answer = await entrance.enter(request, tries);
        if (answer === 'silent') {
          await askGroup(line.api, 'Leave').catch(() => {});
          throw new Error('Request failed');
        }
        return answer === 'in' && isWanted();
      } catch (failure) {
        if (isWanted()) this.fail(failure);
        return false;
      } finally {
        if (this.entrance === entrance) this.entrance = null;
        if (!this.member && isWanted()) this.unlisten();
      }
    });
  }

  private fail(failure: unknown): void {
    const { title } = describeError(failure);
    setSyncPlayView({ error: title });
    toastWarning(title);
  }

  /** The group is over for this device, whatever the server thinks. */
  private end(): void {
    this.giveUp();
    this.unlisten();
  }

  private giveUp(): void {
    this.wishes.cancel();
    this.entrance?.answer('refused');
    this.entrance = null;
    this.drop();
  }

  private drop(): void {
    this.member?.close();
    this.member = null;
    this.isRejoining = false;
    setSyncPlayView({ group: null });
    if (togetherState().mode === 'syncplay')
      setTogether({ mode: 'none', sync: null, waiting: false, item: null });
  }

  // What plays there

  private async bring(find: Find): Promise<void> {
    await this.member?.play(find).catch((failure) => this.fail(failure));
  }
  playInGroup(item: BaseItemDto): Promise<void> {
    return this.bring((account) => queueOfItem(account, item));
  }
  async next(): Promise<void> {
    await this.member?.steps.next().catch(() => {});
  }
  async previous(): Promise<void> {
    await this.member?.steps.previous().catch(() => {});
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

  /** Somebody else signed in here, or nobody is: the group is left as far as that still can be. */
  private follow(session: Session | null): void {
    const { line } = this;
    if (!line) return;
    const isSame = session?.userId === line.userId && sameServerId(session.serverId, line.serverId);
    if (!isSame || getApi(session.serverUrl, session.key) !== line.api) void this.leave();
  }

  private listen(api: ApiClient): void {
    const endBefore = this.unlisten;
    const end = subscribeGroups(api, (message) => this.hear(message));
    const stop = onSocketOpen(api, () => void this.lineIsBack());
    endBefore();
    this.unlisten = () => {
      end();
      stop();
      this.unlisten = () => {};
    };
  }

  private async lineIsBack(): Promise<void> {
    const { member } = this;
    // A line that comes and goes has put the device out each time.
    this.rejoinedAt = Number.NEGATIVE_INFINITY;
    this.isRejoining = false;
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

  private async revive(): Promise<void> {
    const { line, member } = this;
    const { group } = togetherState().syncplay;
    const list = member?.list() ?? null;
    this.end();
    if (!line || !member || !group) return;
    // What was closed here stays closed.
    if (list && !isPlayerTaken(playerState())) return;
    const wish = this.wishes.begin();
    const isWanted = () => this.wishes.current(wish) && !pastLobby(togetherState());
    // Whoever closes the player until the group is back, or picks something else, isn't to get its title instead.
    const unwatch = onOtherTitle(() => {
      if (!this.member) void this.leave();
    });
    const name = nameAfter(group);
    const lost = { ...group, name, userName: userNameNow(), isPicker: member.autoplay() };
    const found = await findAgain(line.api, lost, this.time, isWanted);
    if (isWanted()) {
      if (found) await this.join(found);
      else await this.open(list && ((account) => goOnWith(account, list)), name);
      if (!found && group.state === 'Paused') await this.member?.steps.control({ action: 'pause' });
    }
    unwatch();
    const { member: back } = this;
    // Whoever went to another group meanwhile stays there.
    if (!back || togetherState().syncplay.group?.name !== name) return;
    const first = await lookAgain(line.api, name, this.time);
    if (first && back === this.member && back.groupId !== first) await this.join(first);
  }

  // What the server says

  private hear(message: SocketMessage): void {
    if (this.member || this.entrance) hearMessage(message, this.member, this);
  }

  joined(info: GroupInfo): void {
    const group = groupView(info);
    const { line, entrance } = this;
    if (!group || !line || !(entrance || this.member)) return;
    this.isRejoining = false;
    const groupId = plainId(group.id);
    if (this.member?.groupId === groupId) this.member.joinedAgain();
    else {
      this.rejoinedAt = Number.NEGATIVE_INFINITY;
      this.member?.close();
      this.member = new GroupMember(line, groupId, this.time, entrance?.how);
      setTogether({ mode: 'syncplay', role: null, phase: IDLE, notice: null, item: null });
    }
    setSyncPlayView({ group, error: null });
    entrance?.answer('in');
  }

  left(groupId: string): void {
    if (groupId !== this.member?.groupId) return;
    // Whoever joins another group is told of the old one first.
    if (this.entrance) this.drop();
    else this.end();
  }

  notInGroup(): void {
    void this.rejoin();
  }

  refused(why: 'missing' | 'forbidden'): void {
    if (why === 'missing' && this.isRejoining) {
      void this.revive();
      return;
    }
    if (why === 'missing') toast('The group does not exist any more.');
    else toast('You cannot play what this group plays.', { icon: 'lock.fill' });
    // Who is refused by another group stays in his own.
    if (this.entrance && !this.isRejoining) this.entrance.answer('refused');
    else this.end();
  }
}

let controller: SyncPlayController | null = null;
export function syncPlayController(): SyncPlayController {
  controller ??= new SyncPlayController();
  return controller;
}
