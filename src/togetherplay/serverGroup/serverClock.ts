import type { ApiClient } from '@/accounts/client';
import { askGroup, getServerTime } from '@/api/syncPlay';
import { type ClockEstimate, ClockSync, isoToMs } from '@/together/clockSync';

const KEPT = 10;

/** The server's time, which its groups keep. */
export class ServerClock {
  private sync = new ClockSync(KEPT);
  private isOld = false;

  constructor(
    private readonly api: ApiClient,
    private readonly localNow: () => number,
  ) {}

  get estimate(): ClockEstimate | null {
    return this.sync.estimate();
  }

  /** Null while nobody knows. */
  now(): number | null {
    const { estimate } = this;
    return estimate && this.localNow() + estimate.offset;
  }

  iso(): string {
    return new Date(this.now() ?? this.localNow()).toISOString();
  }

  /** Another way leads to the server, perhaps a slower one. The old samples count until the next answer. */
  startAnew(): void {
    this.isOld = true;
  }

  async ask(times: number): Promise<void> {
    for (let left = times; left > 0; left--) {
      const t0 = this.localNow();
      const answer = await getServerTime(this.api);
      const t3 = this.localNow();
      const t1 = isoToMs(answer.RequestReceptionTime);
      const t2 = isoToMs(answer.ResponseTransmissionTime);
      const sync = this.isOld ? new ClockSync(KEPT) : this.sync;
      if (!sync.add({ t0, t1, t2, t3 })) continue;
      this.sync = sync;
      this.isOld = false;
    }
  }

  /** The group gives each start as much notice as its slowest line needs. */
  async tellPing(): Promise<void> {
    const { estimate } = this;
    if (estimate) await askGroup(this.api, 'Ping', { Ping: Math.round(estimate.rtt) });
  }
}
