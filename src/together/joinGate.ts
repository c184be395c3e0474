// Who may come into a room at once, who has to be asked about, and who is refused. Whatever a host decides about a device
// holds as long as the room.

export const MAX_GUESTS = 16;
export const SHOWN_REQUESTS = 3;
const REQUEST_TTL = 60_000;
const DEVICE_RATE = { max: 3, windowMs: 60_000 };
const TOTAL_RATE = { max: 12, windowMs: 10_000 };
const MAX_PENDING = 24;

export const REFUSAL_TEXT = {
  blocked: 'The host does not allow this device in this session.',
  locked: 'The host does not allow new people in this session now.',
  full: `This session is full (${MAX_GUESTS} people).`,
  duplicate: 'You already asked to join. Wait for the host to answer.',
  rate: 'Too many tries. Wait a minute, then try again.',
  declined: 'The host did not let you join.',
  timeout: 'The host did not answer in time.',
  removed: 'The host removed you from the session.',
  'removed-blocked': 'The host removed you and blocked this device for this session.',
};
export type Refusal = keyof typeof REFUSAL_TEXT;

const FINAL: string[] = [REFUSAL_TEXT.blocked, REFUSAL_TEXT.removed, REFUSAL_TEXT['removed-blocked']];
/** To try again is no use. */
export const isFinalRefusal = (text: string): boolean => FINAL.includes(text);

/** Under which a device is counted and blocked: its own key, else what it calls itself. */
export const deviceKey = (peerId: string, memberId?: string, device?: string): string =>
  device ? `d:${device}` : memberId ? `m:${memberId}` : `p:${peerId}`;

type Pending = { device: string; at: number };

export class JoinGate {
  locked = false;
  private readonly blocked = new Set<string>();
  private readonly removed = new Set<string>();
  private readonly attempts = new Map<string, number[]>();
  private all: number[] = [];

  constructor(private readonly now: () => number) {}

  /** Null: the host is to be asked. Every try counts, refused ones too. `guests`: also those who are away. */
  screen(device: string, { guests, pending }: { guests: number; pending: readonly Pending[] }) {
    const now = this.now();
    const recent = (this.attempts.get(device) ?? []).filter((at) => now - at < DEVICE_RATE.windowMs);
    this.attempts.set(device, [...recent, now]);
    this.all = [...this.all.filter((at) => now - at < TOTAL_RATE.windowMs), now];
    const reasons: [Refusal, boolean][] = [
      ['blocked', this.blocked.has(device)],
      ['locked', this.locked],
      ['full', guests >= MAX_GUESTS],
      ['duplicate', pending.some((it) => it.device === device)],
      ['rate', recent.length >= DEVICE_RATE.max],
      ['rate', this.all.length > TOTAL_RATE.max || pending.length >= MAX_PENDING],
    ];
    return reasons.find(([, holds]) => holds)?.[0] ?? null;
  }

  /** For who has the room's key and was in it before. Null: comes in at once. */
  screenReturn(device: string): 'blocked' | 'locked' | 'ask' | null {
    if (this.blocked.has(device)) return 'blocked';
    if (!this.removed.has(device)) return null;
    return this.locked ? 'locked' : 'ask';
  }

  remove(device: string, block: boolean): void {
    this.removed.add(device);
    if (block) this.blocked.add(device);
  }

  /** Those that nobody has answered. */
  expired<T extends Pending>(requests: readonly T[]): T[] {
    return requests.filter(({ at }) => this.now() - at >= REQUEST_TTL);
  }
}
