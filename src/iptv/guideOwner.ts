import { createKeyedGate } from '@/net/gates';

// Who loads the guide of a provider now. Only one does.

export type GuideClaim = {
  /** Still the one whose result counts? */
  current(): boolean;
  end(): void;
};
type Load = { url: string; done: Promise<void> };
type Answer = { kind: 'start'; claim: GuideClaim } | { kind: 'join' | 'wait'; done: Promise<void> };

export function createGuideOwner() {
  const gate = createKeyedGate();
  const loads = new Map<string, Load>();

  /** Takes the guide over, whoever loads it. */
  function claim(id: string, url: string): GuideClaim {
    const token = gate.begin(id);
    let settle = () => {};
    const done = new Promise<void>((resolve) => {
      settle = resolve;
    });
    const load = { url, done };
    loads.set(id, load);
    return {
      current: () => gate.current(id, token),
      end() {
        if (loads.get(id) === load) loads.delete(id);
        settle();
      },
    };
  }

  return {
    claim,
    request(id: string, url: string): Answer {
      const load = loads.get(id);
      if (!load) return { kind: 'start', claim: claim(id, url) };
      return { kind: load.url === url ? 'join' : 'wait', done: load.done };
    },
    reset(id: string): void {
      gate.cancel(id);
      loads.delete(id);
    },
    resetAll(): void {
      gate.cancelAll();
      loads.clear();
    },
  };
}
