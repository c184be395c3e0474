import { clientIdentity } from '@/accounts/identity';
import { useSessionStore } from '@/accounts/session';
import type { RoomAdvert } from '@/together/advert';
import { sessionDeviceKey } from '@/together/deviceKeys';
import type { TogetherNative } from '@/together/native';
import type { LinkOwner, NearbyLink } from '@/together/peerLinks';
import { type PhaseEvent, transition } from '@/together/phase';
import type { RendezvousInfo } from '@/together/rendezvousWire';
import { saveSession } from '@/together/savedSession';
import { proofOf } from '@/together/sealedBox';
import { setTogether, type TogetherState, togetherState } from '@/together/store';
import type { JoinContext } from '@/together/wire';
import type { Time } from '../time';
import type { Air } from './air';

/** The room that this device is in. */
export type SessionRecord = {
  id: string;
  /** Lets a member in again without asking. */
  key: string;
  /** Counts its hosts. */
  epoch: number;
  kind: 'video' | 'audio';
  title: string;
  /** Of a film; null for music and for nothing. */
  itemId: string | null;
};

/** What all that a device can be in a room have in common. */
export type Common = {
  readonly native: TogetherNative;
  readonly link: NearbyLink;
  readonly air: Air;
  readonly time: Time;
  memberId: string;
  session: SessionRecord | null;
};

/** What a device is in a room, or before: it hosts one, has joined one or looks for some. */
export interface Role extends Partial<LinkOwner> {
  /** A room on the network, this device's own too. */
  found(serviceId: string, advert: RoomAdvert): void;
  lost?(serviceId: string): void;
  /** A room in the air. */
  heard?(peerId: string, info: RendezvousInfo): void;
  faded?(peerId: string): void;
  /** Somebody in the air has found this device's room. */
  called?(peerId: string): void;
  networksChanged?(): void;
}

export function displayName(): string {
  const { session } = useSessionStore.getState();
  const { device } = clientIdentity();
  return session ? `${session.userName} · ${device}` : device;
}

export const roomProof = (key: string, service: string, epoch: number): string =>
  proofOf(key, `${service} ${epoch}`);

/** Whether somebody offers a room who was in the session of that key. Others can read the session's id, and offer one, too. */
export const isProven = (
  key: string | undefined,
  service: string,
  { epoch = 0, proof }: RoomAdvert,
): boolean => !!key && proof === roomProof(key, service, epoch);

export function dispatch(event: PhaseEvent): void {
  const { phase } = togetherState();
  const next = transition(phase, event);
  if (next !== phase) setTogether({ phase: next });
}

/** Screens are drawn anew only for what has changed. */
export function publish(facts: Partial<TogetherState>): void {
  const state = togetherState();
  const names = Object.keys(facts) as (keyof TogetherState)[];
  const changed = names.filter((name) => JSON.stringify(facts[name]) !== JSON.stringify(state[name]));
  if (changed.length) setTogether(Object.fromEntries(changed.map((name) => [name, facts[name]])));
}

type Knock = {
  /** The title is on this device. */
  have: boolean;
  /** By it the device's own key is chosen: hosts of different rooms can't compare. */
  salt: string | null;
  key?: string;
};

export function joinContext({ native, memberId }: Common, { have, salt, key }: Knock): JoinContext {
  const context: JoinContext = { v: 1, name: displayName(), have, memberId, ...(key && { key }) };
  try {
    return salt ? { ...context, device: sessionDeviceKey(salt, native.randomBytes) } : context;
  } catch {
    // The host then knows it only by the name that it gives itself.
    return context;
  }
}

/** For the way back after the app was ended. */
export function keepSession({ session, memberId }: Common, role: 'host' | 'guest', hostName: string): void {
  if (!session) return;
  const { id: sessionId, ...rest } = session;
  saveSession({ sessionId, ...rest, role, hostName, memberId, at: Date.now() });
}
