import { randomId } from '@/accounts/identity';
import { isAudioItem } from '@/api/itemTypes';
import { audioState } from '@/audio/store';
import { controlGate, playRouter } from '@/playback/groupGates';
import { playHere } from '@/playback/player';
import { playerState } from '@/playback/store';
import type { RoomAdvert } from '@/together/advert';
import { inOneLine } from '@/together/clip';
import { hex, newSessionKey } from '@/together/joinCode';
import { REFUSAL_TEXT } from '@/together/joinGate';
import { shortName } from '@/together/people';
import { IDLE } from '@/together/phase';
import type { RejoinRecord } from '@/together/records';
import { fallbackText } from '@/together/speaker';
import { initialTogether, setTogether, type TogetherState, togetherState } from '@/together/store';
import type { JoinContext, NearbyMessage, Pick, SharedItem } from '@/together/wire';
import { toast, toastWarning } from '@/ui/toast';
import { stayAwake } from '../awake';
import { requestOfPick, routeInRoom } from '../picks';
import { syncLog } from '../syncLog';
import { type Common, dispatch, displayName, keepSession, publish, type Role } from './common';
import { advertOf, HostFacts } from './hostFacts';
import { HostMedia } from './hostMedia';
import { cannotPlayHere } from './hostPicks';
import { HostRoom, type RoomMedia, type Takeover } from './hostRoom';
import { HostShares } from './hostShares';
import type { Invitation } from './joined';
import { Rivals } from './rivals';
import { RoomAccess } from './roomAccess';

export type Opening = {
  /** With what plays now. */
  adopt: boolean;
  findable: TogetherState['findable'];
  /** The room that this device has hosted before. */
  resume?: RejoinRecord;
  /** The room of a host that has gone. */
  takeover?: Takeover;
};

/** The room goes on with another host, who has let this device in. */
type Demoted = (invitation: Invitation & { advert: RoomAdvert }) => void;

function titleOf(kind: RoomMedia['kind'], item: SharedItem | null): string {
  if (!item) return '';
  return kind === 'audio' ? audioState().queue.source?.name || item.album || item.name : item.name;
}

/** This device hosts a room: what its player plays, it plays for all. */
export class Hosting implements Role {
  private readonly room: HostRoom;
  private readonly access: RoomAccess;
  private readonly facts: HostFacts;
  private pick: string | undefined;
  private isOver = false;
  /** Whoever was in it before may have gone on without this host. */
  private readonly isReopened: boolean;

  /** Throws when there is no way to open a room here. */
  static async open(common: Common, opening: Opening, demoted: Demoted): Promise<Hosting> {
    const { native, time } = common;
    const { resume, takeover, findable } = opening;
    const random = native.randomBytes;
    const codeKey = newSessionKey(random);
    const kept = takeover ? common.session : null;
    if (resume) common.memberId = resume.memberId;
    common.session = {
      id: kept?.id ?? resume?.sessionId ?? randomId(),
      key: kept?.key ?? resume?.key ?? newSessionKey(random),
      epoch: kept ? kept.epoch + 1 : (resume?.epoch ?? 0),
      kind: 'video',
      title: '',
      itemId: null,
    };
    const shares = new HostShares(native);
    const { service } = native.startServer(`qvn-${hex(random(4))}`, null);
    const hosting: { it?: Hosting } = {};
    const media = new HostMedia(shares, service, time, {
      outside: (step) => hosting.it?.room.apply(step),
      adopted: (next) => hosting.it?.adopted(next),
      suspended: () => hosting.it?.room.timeline.suspend(),
      wantsPlay: () => hosting.it?.room.timeline.wantsPlay ?? false,
    });
    const first = opening.adopt || takeover ? await media.adopt() : null;
    setTogether({ findable, locked: false });
    const rivals = new Rivals(common, service, demoted);
    hosting.it = new Hosting(common, media, rivals, { ...opening, first, codeKey });
    return hosting.it;
  }

  private constructor(
    private readonly common: Common,
    private readonly media: HostMedia,
    private readonly rivals: Rivals,
    { first, codeKey, takeover, resume }: Opening & { first: RoomMedia | null; codeKey: string },
  ) {
    const { link, time, memberId: hostId, session } = common;
    if (!session) throw new Error('There is no room.');
    const { id: sessionId, key, epoch } = session;
    const { onlyHostControls } = togetherState();
    this.isReopened = resume !== undefined;
    this.access = new RoomAccess(common, { session: key, code: codeKey }, () => this.room.roster.list.length);
    this.facts = new HostFacts(common, codeKey);
    this.room = new HostRoom(
      { sessionId, key, epoch, hostId, onlyHostControls, media: first, takeover },
      time,
      {
        send: (message, peerIds) => link.send(message, peerIds),
        pong: (...pong) => link.sendPong(...pong),
        changed: () => this.publish(),
        pick: (...pick) => this.picked(...pick),
        drop: (peerId) => link.dropSoon(peerId),
        speakerLeft: () => toast(fallbackText(true, null), { icon: 'speaker.wave.2.fill' }),
      },
    );
    this.room.timeline.keepRate(playerState().rate);
    setTogether({
      mode: 'nearby',
      role: 'host',
      hostName: displayName(),
      requests: [],
      notice: null,
      rejoin: null,
      source: null,
      sync: null,
    });
    if (takeover) dispatch({ type: 'PROMOTED' });
    else {
      setTogether({ phase: IDLE });
      dispatch({ type: 'HOST', sessionId });
    }
    // With nothing in the room the host's own buttons do what they always do.
    controlGate.set((action) => {
      if (this.room.timeline.hasPlayer) this.room.apply(action);
      return this.room.timeline.hasPlayer;
    });
    playRouter.set({
      route(request) {
        const route = routeInRoom({ role: 'host' }, request, isAudioItem(request.item));
        return route.kind === 'here' ? route.request : null;
      },
      autoplay: () => true,
      queueLock: () => null,
    });
    stayAwake(true);
    syncLog.start('host');
    this.changed(first);
    media.watch();
  }

  // What plays

  private adopted(media: RoomMedia | null): void {
    const by = this.pick;
    this.pick = undefined;
    if (!media && !this.room.hasMedia) return;
    this.room.timeline.keepRate(playerState().rate);
    this.room.setMedia(media, by);
    this.changed(media);
  }

  private changed(media: RoomMedia | null): void {
    const { common } = this;
    const { kind = common.session?.kind ?? 'video', item = null } = media ?? {};
    if (!common.session) return;
    const itemId = kind === 'video' ? (item?.id ?? null) : null;
    common.session = { ...common.session, kind, title: titleOf(kind, item), itemId };
    publish({ kind, item });
    keepSession(common, 'host', displayName());
    this.publish();
    if (togetherState().findable === 'anyone') common.native.updateAdvert(advertOf(common, item));
    this.offer();
    void this.facts.refresh();
  }

  /** By Bluetooth, for who isn't on a common network. */
  offer(): void {
    const { session, air } = this.common;
    const isWanted = () => !this.isOver && togetherState().findable === 'anyone';
    if (session && isWanted()) void air.offer(session, isWanted);
  }

  called(peerId: string): void {
    const { session, air } = this.common;
    if (!session) return;
    air.meetGuest(peerId, session, {
      asked: (name, have) => {
        const wish = { inviteId: peerId, peerId, name, have, ble: true, device: `b:${peerId}` };
        if (this.access.ask(wish) !== null) air.handle(peerId, { type: 'DECLINE' });
      },
      failed: () => this.access.forget(peerId),
    });
  }

  private picked(memberId: string, name: string, pick: Pick): void {
    const request = requestOfPick(pick);
    const { link } = this.common;
    const reason = cannotPlayHere(request);
    if (reason) {
      link.send({ t: 'denied', reason }, [this.room.roster.peerOf(memberId) ?? '']);
      return;
    }
    const isMusic = isAudioItem(request.item);
    if (isMusic && togetherState().kind === 'audio' && this.room.hasMedia) this.room.markQueuePick(memberId);
    else this.pick = memberId;
    toast(`${shortName(name)} picked ${inOneLine(pick.item.name) || 'something'}`, { icon: 'person.2.fill' });
    playHere(isMusic ? request : { ...request, autoplay: false });
  }

  private publish(): void {
    const { room, common, media } = this;
    const { roster, timeline, speaker: target } = room;
    const members = roster.list;
    const { memberId } = common;
    publish({
      members,
      waiting: timeline.waiting,
      onlyHostControls: roster.onlyHostControls,
      speaker: { target, selfId: memberId, hostId: memberId },
    });
    controlGate.setPlaying(timeline.hasPlayer ? timeline.wantsPlay : null);
    this.facts.warn(members, media.isStreamable ? media.mbps : undefined);
    this.rivals.look(
      this.isReopened || roster.hasStrays,
      members.every(({ away }) => away),
    );
  }

  // Members

  /** Two hosts who let each other in would leave the session without one. */
  knock = (peerId: string, context: JoinContext) =>
    this.rivals.isLeaving ? { refusal: REFUSAL_TEXT.declined } : this.access.knock(peerId, context);

  peerUp(peerId: string, context: JoinContext | null): void {
    if (!context) {
      this.rivals.cameIn(peerId);
      return;
    }
    this.access.cameIn(peerId, context);
    if (context.memberId) this.common.air.cameIn(context.memberId);
  }
  peerDown(peerId: string): void {
    this.rivals.refused(peerId);
    this.room.roster.lost(peerId);
    this.access.forget(peerId);
  }
  message(peerId: string, message: NearbyMessage, receivedAt: number): void {
    this.room.receive(peerId, message, receivedAt);
  }

  respond(inviteId: string, accept: boolean): void {
    this.access.respond(inviteId, accept);
  }
  removeMember(memberId: string, block: boolean): void {
    const peerId = this.room.expel(memberId, REFUSAL_TEXT[block ? 'removed-blocked' : 'removed']);
    this.access.remove(memberId, block);
    if (peerId) this.common.link.dropSoon(peerId);
  }
  setLocked(locked: boolean): void {
    this.access.setLocked(locked);
    setTogether({ locked });
  }
  /** A room that was hidden stays so. */
  hide(): void {
    this.common.native.stopAdvertising();
    this.common.air.withdraw();
    setTogether({ findable: 'code' });
    void this.facts.refresh();
  }
  setOnlyHostControls(on: boolean): void {
    this.room.setOnlyHostControls(on);
  }
  setSpeaker(choice: string | null): void {
    if (!this.room.setSpeaker(choice)) toastWarning('That device is not in the session now.');
    this.publish();
  }
  networksChanged(): void {
    this.publish();
    void this.facts.refresh();
  }

  found(serviceId: string, advert: RoomAdvert): void {
    this.rivals.found(serviceId, advert);
  }
  lost(serviceId: string): void {
    this.rivals.lost(serviceId);
  }

  // The end

  /** The host's own player plays on. */
  private letGo(): void {
    this.isOver = true;
    this.rivals.look(false, true);
    this.access.close();
    this.facts.close();
    this.media.close();
    playRouter.set(null);
    controlGate.set(null);
    stayAwake(false);
    syncLog.stop();
  }

  end(): void {
    this.room.end();
    this.letGo();
  }

  /** Without a word: the members have another host. */
  giveUp(): void {
    this.room.dispose();
    this.letGo();
    this.common.air.stop();
    this.common.native.unshareAll();
    this.common.native.stopServer();
    const { members, requests, joinCode, visibleTo, streamWarning } = initialTogether;
    setTogether({ members, requests, joinCode, visibleTo, streamWarning });
  }
}
