import { randomId } from '@/accounts/identity';
import { nearby as device, ownAddresses } from '@/platform/nearby';
import { isNearbyAllowed, mayUseNearby } from '@/platform/nearbyRights';
import { openAppSettings } from '@/platform/openUrl';
import { fillRandom } from '@/platform/random';
import { controlGate } from '@/playback/groupGates';
import { playerState } from '@/playback/store';
import { decodeAdvert, type RoomAdvert } from '@/together/advert';
import { type Nearby, syncPlay } from '@/together/controllers';
import { parseJoinLink, parseShortCode } from '@/together/joinCode';
import { REFUSAL_TEXT } from '@/together/joinGate';
import { type TogetherNative, togetherNative } from '@/together/native';
import { LAST_WORD_MS, NearbyLink } from '@/together/peerLinks';
import { hostLostText } from '@/together/phase';
import type { HotspotInfo, RejoinRecord } from '@/together/records';
import { forgetSession } from '@/together/savedSession';
import { initialTogether, setTogether, type TogetherState, togetherState } from '@/together/store';
import { realTimers } from '@/together/timers';
import { toast, toastWarning } from '@/ui/toast';
import { watchSpeakerOutput } from '../speakerOutput';
import { Air } from './air';
import { type Common, dispatch, type Role } from './common';
import { Hosting, type Opening } from './hosting';
import type { Takeover } from './hostRoom';
import { type Invitation, Joined } from './joined';
import { bringLastFilm } from './lastFilm';
import { Looking } from './looking';

const messageOf = (failure: unknown) => (failure instanceof Error ? failure.message : String(failure));

/** Rooms nearby: this device looks for one, hosts one or has joined one, and goes from one to the other. */
export class NearbyController implements Nearby {
  private readonly common: Common;
  private role: Looking | Hosting | Joined | null = null;
  private ending: Promise<void> | null = null;
  private nextFindable: TogetherState['findable'] = 'anyone';

  constructor(native: TogetherNative) {
    const time = { now: native.monotonicNow, timers: realTimers };
    const role = (): Role | null => this.role;
    const link = new NearbyLink(native, realTimers, {
      knock: (peerId, context) => role()?.knock?.(peerId, context) ?? { refusal: REFUSAL_TEXT.declined },
      peerUp: (peerId, context) => role()?.peerUp?.(peerId, context),
      peerDown: (peerId, why) => role()?.peerDown?.(peerId, why),
      message: (peerId, message, receivedAt) => role()?.message?.(peerId, message, receivedAt),
    });
    const air = new Air(native, time, {
      found: (peerId, info) => role()?.heard?.(peerId, info),
      lost: (peerId) => role()?.faded?.(peerId),
      called: (peerId) => role()?.called?.(peerId),
      changed: () => role()?.networksChanged?.(),
      makeWifi: () => this.makeHotspot(),
    });
    this.common = { native, link, air, time, memberId: randomId(), session: null };
    native.on('onServiceFound', ({ serviceId, txt }) => {
      const advert = decodeAdvert(txt);
      if (advert) role()?.found(serviceId, advert);
    });
    native.on('onServiceLost', ({ serviceId }) => role()?.lost?.(serviceId));
    native.on('onHotspot', ({ state, message }) => {
      if (state !== 'stopped' && state !== 'failed') return;
      setTogether({ hotspot: null, ...(state === 'failed' && message && { notice: message }) });
      role()?.networksChanged?.();
    });
  }

  private get hosting(): Hosting | null {
    return this.role instanceof Hosting ? this.role : null;
  }

  // Looking, and asking to come in

  private look(): Looking {
    if (this.role instanceof Looking) return this.role;
    const looking = new Looking(this.common, (invitation) => this.letIn(invitation));
    this.role = looking;
    return looking;
  }

  async browse({ ble } = { ble: true }): Promise<void> {
    await this.ending;
    if (togetherState().syncplay.group) return;
    if (!this.role) this.look();
    if (ble && this.role instanceof Looking) await this.common.air.scan(false);
  }
  async stopBrowsing(): Promise<void> {
    if (this.role instanceof Looking && !this.role.isAsking) await this.stopAll();
  }

  async join(peerId: string): Promise<void> {
    if (this.role instanceof Looking) this.role.join(peerId);
  }

  async joinWithCode(text: string): Promise<boolean> {
    const code = parseJoinLink(text) ?? parseShortCode(text);
    if (!code) return false;
    await this.makeWay();
    this.look().joinByCode(code);
    return true;
  }

  private letIn(invitation: Invitation): void {
    if (this.role instanceof Looking) this.role.close();
    this.common.air.stopScan();
    this.role = new Joined(this.common, invitation, {
      ended: (message, isShown) => this.ended(message, isShown),
      promoted: (takeover) => void this.promote(takeover),
    });
  }

  /** Ends what this device is in, to begin something else. */
  private async makeWay(): Promise<void> {
    await this.ending;
    if (togetherState().syncplay.group) await syncPlay().leave();
    if (this.role && !(this.role instanceof Looking)) await this.stopAll();
  }

  // Hosting

  async openRoom({ adopt }: { adopt: boolean }): Promise<boolean> {
    return this.open({ adopt, findable: this.nextFindable });
  }

  private async open(opening: Opening): Promise<boolean> {
    await this.makeWay();
    if (this.role) await this.stopAll();
    return this.host(opening);
  }

  private async host(opening: Opening): Promise<boolean> {
    try {
      this.role = await Hosting.open(this.common, opening, (invitation) => this.demote(invitation));
      return true;
    } catch (failure) {
      this.common.session = null;
      this.common.native.stopAll();
      toastWarning(`Could not start the nearby session: ${messageOf(failure)}`);
      return false;
    }
  }

  private async promote(takeover: Takeover): Promise<void> {
    this.role = null;
    this.common.link.dropAll();
    if (await this.host({ adopt: true, findable: 'anyone', takeover }))
      toast('You are the host now.', { icon: 'person.2.fill' });
    else {
      const message = hostLostText(togetherState().hostName);
      dispatch({ type: 'GIVE_UP', message });
      this.ended(message);
    }
  }

  private demote(invitation: Invitation & { advert: RoomAdvert }): void {
    const {
      hostPeer: hostPeerId,
      advert: { hostName },
    } = invitation;
    this.hosting?.giveUp();
    this.common.link.dropAll(hostPeerId);
    dispatch({ type: 'DEMOTED', hostPeerId, hostName });
    setTogether({ role: 'guest', hostName });
    toast(`${hostName} is the host now. You join as a member.`, { icon: 'person.2.fill' });
    this.letIn(invitation);
  }

  async respond(inviteId: string, accept: boolean): Promise<void> {
    this.hosting?.respond(inviteId, accept);
  }
  async removeMember(memberId: string, block = false): Promise<void> {
    this.hosting?.removeMember(memberId, block);
  }
  async setLocked(locked: boolean): Promise<void> {
    this.hosting?.setLocked(locked);
  }
  async setFindable(findable: TogetherState['findable']): Promise<void> {
    if (!this.hosting) {
      this.nextFindable = findable;
      setTogether({ findable });
    } else if (findable === 'code') this.hosting.hide();
  }
  async setOnlyHostControls(on: boolean): Promise<void> {
    setTogether({ onlyHostControls: on });
    this.hosting?.setOnlyHostControls(on);
  }
  async setSpeaker(choice: string | null): Promise<void> {
    this.hosting?.setSpeaker(choice);
  }

  // The last room

  async rejoin(): Promise<void> {
    const { rejoin: last } = togetherState();
    if (!last) return;
    await this.makeWay();
    this.common.memberId = last.memberId;
    const looking = this.look();
    setTogether({ notice: `Looking for “${last.title}”…` });
    const missed = () => {
      if (last.role === 'host') void this.resume(last);
      else setTogether({ notice: `“${last.title}” is not nearby.` });
    };
    looking.want({ sessionId: last.sessionId, key: last.key, missed });
  }

  /** Those who were in the room may still watch or listen: it opens with what it had. */
  private async resume(last: RejoinRecord): Promise<void> {
    const hasFilm = await bringLastFilm(last);
    // Home no longer looks for rooms behind the player, which is no change of mind. To close that, or to join others, is one.
    const { now, owner } = playerState();
    if ((hasFilm && !owner) || (this.role && !(this.role instanceof Looking))) return;
    const adopt = now?.kind === last.kind;
    const isOpen = await this.open({ adopt, findable: this.nextFindable, resume: last });
    if (isOpen && adopt) controlGate.intercept({ action: 'play' });
  }

  async dismissRejoin(): Promise<void> {
    if (this.role instanceof Looking) this.role.forgetWanted();
    setTogether({ notice: null });
    forgetSession();
  }

  // The end

  stopAll(): Promise<void> {
    this.ending ??= this.end().finally(() => {
      this.ending = null;
    });
    return this.ending;
  }

  private async end(): Promise<void> {
    const { role, common } = this;
    this.role = null;
    if (role instanceof Hosting) role.end();
    else if (role instanceof Joined) role.leave();
    else role?.close();
    const { notice, rejoin, mode } = togetherState();
    if (role || mode === 'nearby') this.forget(notice);
    // Who only looked around may still want to go back to the last room.
    if (role instanceof Looking && rejoin) setTogether({ rejoin });
    // The last word is still on its way.
    if (role instanceof Hosting || role instanceof Joined)
      await new Promise<void>((resolve) => void common.time.timers.setTimeout(resolve, LAST_WORD_MS));
    common.link.dropAll();
    common.air.stop();
    common.native.stopAll();
  }

  /** The host's doing, or that of the line. */
  private ended(message: string, isShown = false): void {
    const { role, common } = this;
    this.role = null;
    if (role instanceof Joined) role.close();
    common.link.dropAll();
    common.air.stop();
    common.native.stopAll();
    toast(message, { icon: 'person.2.slash' });
    const { phase } = togetherState();
    this.forget(null);
    if (isShown) setTogether({ mode: 'nearby', phase });
  }

  private forget(notice: string | null): void {
    if (this.common.session) forgetSession();
    this.common.session = null;
    const { sheet, syncplay, onlyHostControls, ble, localNetwork, hotspot } = togetherState();
    const mode = syncplay.group ? 'syncplay' : 'none';
    const kept = { sheet, syncplay, onlyHostControls, ble, localNetwork, hotspot, mode, notice } as const;
    setTogether({ ...initialTogether, ...kept });
  }

  // Networks

  async makeHotspot(): Promise<HotspotInfo | null> {
    const made = (await this.common.native.startHotspot?.()) ?? null;
    if (!made?.ssid) return null;
    const hotspot = { ssid: made.ssid, password: made.password };
    setTogether({ hotspot });
    this.hosting?.networksChanged();
    return hotspot;
  }
  async stopHotspot(): Promise<void> {
    this.common.native.stopHotspot?.();
    setTogether({ hotspot: null });
    this.hosting?.networksChanged();
  }
  async allowBluetooth(): Promise<void> {
    await this.common.air.scan(true);
    this.hosting?.offer();
  }
  async openSettings(): Promise<void> {
    this.common.native.openSettings();
  }
}

let controller: NearbyController | null = null;
export function nearbyController(): NearbyController {
  if (controller) return controller;
  if (!device) throw new Error('Nearby sessions do not work here.');
  const native = togetherNative(device, {
    interfaces: ownAddresses,
    fillRandom,
    mayUse: mayUseNearby,
    isAllowed: isNearbyAllowed,
    openSettings: () => void openAppSettings(),
  });
  controller = new NearbyController(native);
  watchSpeakerOutput();
  return controller;
}
