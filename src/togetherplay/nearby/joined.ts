import { isAudioItem } from '@/api/itemTypes';
import { controlGate, playRouter } from '@/playback/groupGates';
import type { PlayRequest } from '@/playback/players';
import type { RoomAdvert } from '@/together/advert';
import { inOneLine } from '@/together/clip';
import { isFinalRefusal } from '@/together/joinGate';
import type { JoinTarget, PeerDown } from '@/together/peerLinks';
import { hostLostText } from '@/together/phase';
import type { RendezvousInfo } from '@/together/rendezvousWire';
import { togetherState } from '@/together/store';
import type { NearbyMessage, SharedItem, SharedQueue } from '@/together/wire';
import { toast } from '@/ui/toast';
import { stayAwake } from '../awake';
import { routeInRoom } from '../picks';
import { syncLog } from '../syncLog';
import { type Common, dispatch, displayName, keepSession, publish, type Role } from './common';
import { Follower, type RoomItem } from './follower';
import { tellPick, tellSpeaker } from './guestNotes';
import { GuestPlayer } from './guestPlayer';
import { candidates, takeOver } from './handover';
import type { Takeover } from './hostRoom';
import { Reconnect } from './reconnect';
import { localRecord } from './sources';

const QUEUE_LOCK = 'The host picks what plays in this session.';

/** Where the host let this device in. */
export type Invitation = {
  hostPeer: string;
  target: JoinTarget;
  /** Null after a code. */
  advert: RoomAdvert | null;
};

export type JoinedHears = {
  /** The room is over for this device. `isShown`: its screens say so. */
  ended(message: string, isShown?: boolean): void;
  /** The host is gone, and this device goes on in his place. */
  promoted(takeover: Takeover): void;
};

const titleOf = ({ kind, item }: Pick<RoomItem, 'kind' | 'item'>): string =>
  (kind === 'audio' && item?.album) || item?.name || '';

/** This device is a guest: its player follows the host's, and what is pressed here is a wish to him. */
export class Joined implements Role {
  private hostPeer: string | null;
  private target: JoinTarget;
  /** What the paths of the host's files follow. Each asking opens another way there, and closes the one before. */
  private base: string | null;
  private readonly follower: Follower;
  private readonly player: GuestPlayer;
  private reconnect: Reconnect | null = null;

  constructor(
    private readonly common: Common,
    { hostPeer, target, advert }: Invitation,
    private readonly on: JoinedHears,
  ) {
    const { time, link, native, memberId } = common;
    this.hostPeer = hostPeer;
    this.target = target;
    this.base = native.mediaBase(target);
    const isSaved = advert?.kind === 'video' && localRecord(advert.itemId, advert.serverId) !== null;
    this.player = new GuestPlayer(
      time,
      () => this.follower,
      () => this.base,
    );
    this.follower = new Follower(
      {
        name: displayName(),
        have: isSaved && advert ? [advert.itemId] : [],
        memberId,
        maker: 'startHotspot' in native,
      },
      time,
      {
        send: (message) => this.hostPeer && link.send(message, [this.hostPeer]),
        isAlone: () => this.hostPeer === null,
        canHost: (queue) => (common.session ? this.canHost(queue) : isSaved),
        changed: () => this.publish(),
        denied: (reason) => {
          publish({ notice: inOneLine(reason, 200) });
          toast(inOneLine(reason, 200), { icon: 'lock.fill' });
        },
        sampled: syncLog.sample,
        strayed: (track, anchor) => this.player.strayed(track, anchor),
        media: (room) => this.switched(room),
        queue: (queue, by) => this.queueChanged(queue, by),
        speaker: (fallback) => tellSpeaker(this.follower, fallback),
      },
    );
    playRouter.set({
      route: (request) => this.route(request),
      autoplay: () => false,
      queueLock: () => QUEUE_LOCK,
    });
    stayAwake(true);
    syncLog.start('guest');
  }

  /** A title picked here is a wish, but for the one that the others watch already. */
  private route(request: PlayRequest): null {
    const { item, source } = togetherState();
    const { onlyHostControls } = this.follower;
    if (item && request.item.Id === item.id && !this.player.port) {
      if (source === null) this.player.load();
      return null;
    }
    const route = routeInRoom({ role: 'guest', onlyHostControls }, request, isAudioItem(request.item));
    if (route.kind === 'pick') this.follower.pick(route.pick);
    else if (route.kind === 'denied') toast(route.reason, { icon: 'lock.fill' });
    return null;
  }

  private publish(): void {
    const { follower } = this;
    const { estimate } = follower.clock;
    const { selfId, hostId, speaker: target, drift } = follower;
    const whole = (ms: number) => Math.round(ms);
    publish({
      speaker: { target, selfId, hostId },
      members: follower.members.filter(({ id }) => id !== selfId),
      onlyHostControls: follower.onlyHostControls,
      waiting: follower.waiting,
      sync: estimate && {
        offset: whole(estimate.offset),
        rtt: whole(estimate.rtt),
        drift: drift === null ? null : whole(drift),
      },
    });
    controlGate.setPlaying(follower.wantsPlay);
  }

  // What the host says

  peerUp(peerId: string): void {
    const { reconnect, follower } = this;
    if (!reconnect) return;
    const way = reconnect.cameIn(peerId);
    this.hostPeer = peerId;
    this.target = way.target;
    this.base = this.common.native.mediaBase(this.target);
    this.reconnect = null;
    follower.relink();
    const hostName = way.hostName ?? togetherState().hostName ?? 'Host';
    dispatch({ type: 'RELINKED', hostPeerId: peerId, hostName });
    publish({ hostName });
    this.keep();
    toast('Back in the session.', { icon: 'person.2.fill' });
  }

  peerDown(peerId: string, { declined, reason }: PeerDown): void {
    if (this.reconnect) {
      if (!this.reconnect.failed(peerId)) return;
      if (declined && isFinalRefusal(reason)) this.on.ended(reason);
    } else if (peerId === this.hostPeer) this.lostHost();
  }

  message(peerId: string, message: NearbyMessage, receivedAt: number): void {
    if (peerId !== this.hostPeer) return;
    this.follower.receive(message, receivedAt);
    if (message.t === 'welcome') this.welcomed(message);
    else if (message.t === 'removed') this.on.ended(inOneLine(message.reason, 200));
    else if (message.t === 'end') {
      dispatch({ type: 'HOST_ENDED' });
      const { phase } = togetherState();
      this.on.ended(phase.name === 'ended' ? phase.message : 'The session ended.');
    }
  }

  private welcomed(welcome: Extract<NearbyMessage, { t: 'welcome' }>): void {
    const { common, player } = this;
    const { sessionId: id, key, epoch = 0, kind = 'video', queue = null } = welcome;
    const item: SharedItem | null = welcome.item;
    const before = common.session;
    common.session = {
      id,
      key: key ?? before?.key ?? '',
      epoch,
      kind,
      title: titleOf({ kind, item }),
      itemId: kind === 'video' ? (item?.id ?? null) : null,
    };
    dispatch({ type: 'WELCOME', sessionId: id });
    publish({ item, kind });
    this.keep();
    player.show({ kind, item, queue, by: null }, false);
    if (before) player.hostIsBack(before.epoch !== epoch);
  }

  private keep(): void {
    keepSession(this.common, 'guest', togetherState().hostName ?? 'Host');
  }

  private switched(room: RoomItem): void {
    const { kind, item, by } = room;
    const { common } = this;
    const title = titleOf(room);
    const itemId = kind === 'video' ? (item?.id ?? null) : null;
    if (common.session) common.session = { ...common.session, kind, title, itemId };
    publish({ item, kind });
    this.keep();
    if (by && item) tellPick(this.follower, by, title);
    this.player.show(room, true);
  }

  private queueChanged(queue: SharedQueue, by: string | null): void {
    const item = queue.entries[queue.index]?.item;
    if (by) tellPick(this.follower, by, item?.album || item?.name || 'music');
    this.player.queueChanged(queue);
  }

  // The host is gone

  private canHost(queue: SharedQueue | null): boolean {
    const { session } = this.common;
    if (session?.kind === 'video') return localRecord(session.itemId, null) !== null;
    return !!queue?.entries.length && queue.entries.every(({ item }) => localRecord(item.id, item.serverId));
  }

  private lostHost(): void {
    const { phase, hostName } = togetherState();
    const peerId = this.hostPeer ?? '';
    dispatch({ type: 'LINK_LOST', at: Date.now() });
    this.hostPeer = null;
    if (togetherState().phase === phase) {
      // Not yet welcomed: there is nothing to come back to.
      dispatch({ type: 'DISCONNECTED', peerId });
      this.on.ended(hostLostText(hostName), true);
      return;
    }
    toast(`Lost the link to ${hostName ?? 'the host'}. Playing on and reconnecting…`, {
      icon: 'wifi.exclamationmark',
    });
    const { follower, common } = this;
    const selfId = follower.selfId ?? common.memberId;
    this.reconnect = new Reconnect(
      common,
      { target: this.target, hostName: null, failures: 0 },
      {
        facts: () => ({
          selfId,
          oldHostId: follower.hostId,
          members: candidates(follower, {
            id: selfId,
            canHost: this.canHost(follower.queue),
            noMedia: !this.player.plays,
          }),
        }),
        waits: (waiting) => dispatch({ type: 'WAITING_FOR_HOST', waiting }),
        elected: () => this.takeOver(selfId),
        gaveUp: () => {
          const message = hostLostText(hostName);
          dispatch({ type: 'GIVE_UP', message });
          this.on.ended(message);
        },
      },
    );
  }

  private takeOver(selfId: string): void {
    const { follower, player, common } = this;
    if (!player.port) return;
    const takeover = takeOver(follower, player.port, selfId, common.time.now());
    // The others know the new host by the name that the old one gave it.
    common.memberId = selfId;
    player.release();
    this.letGo();
    this.on.promoted(takeover);
  }

  found(serviceId: string, advert: RoomAdvert): void {
    this.reconnect?.found(serviceId, advert);
  }
  lost(serviceId: string): void {
    this.reconnect?.lost(serviceId);
  }
  heard(peerId: string, info: RendezvousInfo): void {
    this.reconnect?.heard(peerId, info);
  }

  // The end

  private letGo(): void {
    this.reconnect?.stop();
    this.reconnect = null;
    this.follower.dispose();
    playRouter.set(null);
    controlGate.set(null);
    stayAwake(false);
    syncLog.stop();
  }

  /** The host ended it. What is this device's own stays, paused. */
  close(): void {
    this.player.close(true);
    this.letGo();
  }

  leave(): void {
    this.follower.leave();
    this.player.close(false);
    this.letGo();
  }
}
