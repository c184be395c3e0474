import { playerState } from '@/playback/store';
import { inOneLine } from '@/together/clip';
import { keyMatches } from '@/together/joinCode';
import { deviceKey, JoinGate, MAX_GUESTS, REFUSAL_TEXT } from '@/together/joinGate';
import type { LinkOwner } from '@/together/peerLinks';
import type { JoinRequest } from '@/together/records';
import { openTogetherSheet, type SheetPlace, setTogether, togetherState } from '@/together/store';
import type { TimerHandle } from '@/together/timers';
import type { JoinContext } from '@/together/wire';
import { toast } from '@/ui/toast';
import type { Common } from './common';

const EXPIRES_EVERY_MS = 5000;

type Keys = {
  /** Who was in the room has it, and comes back without being asked about. */
  session: string;
  /** Lies in links and codes. */
  code: string;
};

function sheetPlace(): SheetPlace {
  const { presentation, owner } = playerState();
  if (presentation !== 'full') return 'room';
  return owner === 'audio' ? 'music' : 'player';
}

/** Who comes into a room: its host is asked about everyone who wasn't there before. */
export class RoomAccess {
  private readonly gate: JoinGate;
  private readonly devices = new Map<string, string>();
  private readonly expires: TimerHandle;

  constructor(
    private readonly common: Common,
    private readonly keys: Keys,
    /** How many are in, those who are away too. */
    private readonly guests: () => number,
  ) {
    const { now, timers } = common.time;
    this.gate = new JoinGate(now);
    this.expires = timers.setInterval(() => {
      for (const { inviteId } of this.gate.expired(togetherState().requests))
        this.respond(inviteId, false, REFUSAL_TEXT.timeout);
    }, EXPIRES_EVERY_MS);
  }

  knock(peerId: string, context: JoinContext): ReturnType<LinkOwner['knock']> {
    const { key, memberId, name, have } = context;
    const device = deviceKey(peerId, memberId, context.device);
    if (key?.length === this.keys.session.length && keyMatches(key, this.keys.session)) {
      const answer = this.gate.screenReturn(device);
      if (answer === null) return 'in';
      if (answer !== 'ask') return { refusal: REFUSAL_TEXT[answer] };
    }
    const code = keyMatches(key, this.keys.code);
    const request = { inviteId: peerId, peerId, name, have, code, device };
    const refusal = this.ask(request);
    return refusal === null ? 'waits' : { refusal };
  }

  /** Gives why nobody is asked. */
  ask(wish: Omit<JoinRequest, 'at'>): string | null {
    const { requests } = togetherState();
    const reason = this.gate.screen(wish.device, { guests: this.guests(), pending: requests });
    if (reason) return REFUSAL_TEXT[reason];
    const request = { ...wish, name: inOneLine(wish.name), at: this.common.time.now() };
    setTogether({ requests: [...requests.filter(({ peerId }) => peerId !== wish.peerId), request] });
    toast(`${request.name} wants to join you`, {
      icon: 'person.2.fill',
      action: { label: 'View', onPress: () => openTogetherSheet(sheetPlace()) },
    });
    return null;
  }

  respond(inviteId: string, accept: boolean, reason = REFUSAL_TEXT.declined): void {
    const { link, air } = this.common;
    const request = this.forget(inviteId);
    if (!request) return;
    const isFull = this.guests() >= MAX_GUESTS;
    if (request.ble) air.handle(inviteId, { type: accept && !isFull ? 'APPROVE' : 'DECLINE' });
    else if (accept && !isFull) link.accept(inviteId);
    else link.refuse(inviteId, accept ? REFUSAL_TEXT.full : reason);
  }

  forget(inviteId: string): JoinRequest | undefined {
    const { requests } = togetherState();
    const request = requests.find((it) => it.inviteId === inviteId);
    if (request) setTogether({ requests: requests.filter((it) => it !== request) });
    return request;
  }

  cameIn(peerId: string, { memberId, device }: JoinContext): void {
    this.devices.set(memberId || peerId, deviceKey(peerId, memberId, device));
  }

  setLocked(locked: boolean): void {
    this.gate.locked = locked;
  }

  remove(memberId: string, block: boolean): void {
    this.gate.remove(this.devices.get(memberId) ?? `m:${memberId}`, block);
  }

  close(): void {
    this.common.time.timers.clearInterval(this.expires);
  }
}
