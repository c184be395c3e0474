// Where this device stands in a nearby session. Every change goes through `transition`.

export type NearbyPhase =
  | { name: 'idle' }
  /** `notice`: why the last request came to nothing. */
  | { name: 'browsing'; notice?: string }
  | { name: 'requesting' | 'syncing'; hostPeerId: string; hostName: string }
  | { name: 'joined'; hostPeerId: string; hostName: string; sessionId: string }
  /** `since`: when the link was lost, in milliseconds since 1970. */
  | { name: 'reconnecting'; hostName: string; sessionId: string; since: number; waitingForHost: boolean }
  | { name: 'hosting'; sessionId: string }
  | { name: 'ended'; reason: 'lost' | 'host-ended' | 'error'; message: string };

export type PhaseEvent =
  | { type: 'HOST' | 'WELCOME'; sessionId: string }
  | { type: 'BROWSE' | 'HOST_ENDED' | 'END' | 'LEAVE' | 'RESET' | 'PROMOTED' }
  | { type: 'REQUEST' | 'RELINKED' | 'DEMOTED'; hostPeerId: string; hostName: string }
  | { type: 'CONNECTED' | 'DISCONNECTED'; peerId: string }
  | { type: 'FAIL' | 'GIVE_UP'; message: string }
  | { type: 'LINK_LOST'; at: number }
  | { type: 'WAITING_FOR_HOST'; waiting: boolean };

export const hostLostText = (hostName: string | null): string =>
  `The connection to ${hostName ?? 'the host'} was lost.`;

export const IDLE: NearbyPhase = { name: 'idle' };

/** The next phase; the very same one when the event doesn't apply. */
export function transition(phase: NearbyPhase, event: PhaseEvent): NearbyPhase {
  switch (event.type) {
    case 'LEAVE':
    case 'RESET':
      return IDLE;
    case 'FAIL':
      return { name: 'ended', reason: 'error', message: event.message };
  }
  switch (phase.name) {
    case 'idle':
    case 'ended':
      if (event.type === 'HOST') return { name: 'hosting', sessionId: event.sessionId };
      return event.type === 'BROWSE' ? { name: 'browsing' } : phase;
    case 'browsing':
      if (event.type === 'BROWSE') return { name: 'browsing' };
      return event.type === 'REQUEST' ? { name: 'requesting', ...hostOf(event) } : phase;
    case 'requesting':
      return fromRequesting(phase, event);
    case 'syncing':
    case 'joined':
      return fromGuest(phase, event);
    case 'reconnecting':
      return fromReconnecting(phase, event);
    case 'hosting':
      if (event.type === 'DEMOTED') return { name: 'joined', ...hostOf(event), sessionId: phase.sessionId };
      return event.type === 'END' ? IDLE : phase;
  }
}

type Host = { hostPeerId: string; hostName: string };
const hostOf = ({ hostPeerId, hostName }: Host): Host => ({ hostPeerId, hostName });

function fromRequesting(phase: NearbyPhase & Host, event: PhaseEvent): NearbyPhase {
  if (!('peerId' in event) || event.peerId !== phase.hostPeerId) return phase;
  return event.type === 'CONNECTED'
    ? { name: 'syncing', ...hostOf(phase) }
    : { name: 'browsing', notice: `${phase.hostName} did not let you join.` };
}

function fromGuest(phase: NearbyPhase & Host, event: PhaseEvent): NearbyPhase {
  const { hostName } = phase;
  switch (event.type) {
    case 'DISCONNECTED':
      return event.peerId === phase.hostPeerId
        ? { name: 'ended', reason: 'lost', message: hostLostText(hostName) }
        : phase;
    case 'HOST_ENDED':
      return { name: 'ended', reason: 'host-ended', message: `${hostName} ended the session.` };
    case 'WELCOME':
      return phase.name === 'syncing'
        ? { name: 'joined', ...hostOf(phase), sessionId: event.sessionId }
        : phase;
    case 'LINK_LOST':
      if (phase.name !== 'joined') return phase;
      return {
        name: 'reconnecting',
        hostName,
        sessionId: phase.sessionId,
        since: event.at,
        waitingForHost: false,
      };
    default:
      return phase;
  }
}

function fromReconnecting(phase: NearbyPhase & { name: 'reconnecting' }, event: PhaseEvent): NearbyPhase {
  const { sessionId } = phase;
  switch (event.type) {
    case 'RELINKED':
      return { name: 'joined', ...hostOf(event), sessionId };
    case 'WAITING_FOR_HOST':
      return event.waiting === phase.waitingForHost ? phase : { ...phase, waitingForHost: event.waiting };
    case 'PROMOTED':
      return { name: 'hosting', sessionId };
    case 'GIVE_UP':
      return { name: 'ended', reason: 'lost', message: event.message };
    default:
      return phase;
  }
}
