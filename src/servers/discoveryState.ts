import { useFocusEffect } from 'expo-router';
import { useState } from 'react';
import { createStore, useStore } from 'zustand';
import { useSessionStore } from '@/accounts/session';
import { storage } from '@/accounts/stores';
import { keepText } from '@/settings/keep';
import { type DiscoveryBackend, type LanAccess, runDiscovery } from './discovery';
import { discoveryBackend } from './discoveryBackend';
import type { FoundServer } from './foundServers';

export type DiscoveryPhase =
  | 'off'
  /** The user is told why the system will ask. */
  | 'primer'
  /** The system asks. */
  | 'prompt'
  | 'searching'
  | 'done'
  /** The user would rather type. */
  | 'paused';

type Search = { phase: DiscoveryPhase; servers: FoundServer[]; lan: LanAccess };

const PRIMER_KEY = 'discovery.lanPrimer';
const PROMPT_TIMEOUT_MS = 60_000;
const ACCESS_TIMEOUT_MS = 3000;

function firstPhase({ available, asksLanAccess }: DiscoveryBackend): DiscoveryPhase {
  if (!available) return 'off';
  if (!asksLanAccess) return 'searching';
  const answer = storage.getString(PRIMER_KEY);
  if (answer === 'asked') return 'searching';
  return answer === 'skipped' ? 'paused' : 'primer';
}

/** One search at a time; whatever comes from an earlier one is dropped. */
export function createServerDiscovery(backend: DiscoveryBackend) {
  const store = createStore<Search>(() => ({ phase: firstPhase(backend), servers: [], lan: 'unknown' }));
  const set = (patch: Partial<Search>) => store.setState(patch);
  let running: AbortController | null = null;
  let focused = false;

  function begin(): AbortSignal {
    running?.abort();
    running = new AbortController();
    return running.signal;
  }
  const lanAccess = (timeoutMs: number): Promise<LanAccess> =>
    backend.lanAccess(timeoutMs).catch(() => 'unknown');

  async function search(): Promise<void> {
    if (!backend.available || !focused) return;
    const signal = begin();
    set({ phase: 'searching', servers: [] });
    const [{ reached, lan }, access] = await Promise.all([
      runDiscovery(backend, { signal, onServers: (servers) => set({ servers }) }),
      backend.asksLanAccess ? lanAccess(ACCESS_TIMEOUT_MS) : 'unknown',
    ]);
    if (signal.aborted) return;
    useSessionStore
      .getState()
      .learnAddresses(reached.map(({ id, address }) => ({ serverId: id, url: address })));
    const told = [lan, access];
    // Without a switch for it there is nothing that the user could turn on.
    const isDenied = backend.asksLanAccess && told.includes('denied');
    set({ phase: 'done', lan: told.includes('granted') ? 'granted' : isDenied ? 'denied' : 'unknown' });
  }

  async function allow(): Promise<void> {
    const signal = begin();
    keepText(PRIMER_KEY, 'asked');
    set({ phase: 'prompt' });
    const lan = await lanAccess(PROMPT_TIMEOUT_MS);
    if (signal.aborted) return;
    set({ lan });
    if (lan === 'denied') set({ phase: 'done' });
    else await search();
  }

  return {
    store,
    allow: () => void allow(),
    skip() {
      keepText(PRIMER_KEY, 'skipped');
      set({ phase: 'paused' });
    },
    refresh() {
      const { phase } = store.getState();
      void (phase === 'paused' || phase === 'primer' ? allow() : search());
    },
    openSettings: () => void backend.openSettings().catch(() => {}),
    /** The screen came into view. Returns what to do when it goes. */
    focus() {
      focused = true;
      const { phase } = store.getState();
      if (phase === 'searching' || phase === 'done') void search();
      return () => {
        focused = false;
        running?.abort();
        const { phase } = store.getState();
        if (phase === 'searching' || phase === 'prompt') set({ phase: 'done' });
      };
    },
  };
}

export type DiscoveryState = Search &
  Pick<ReturnType<typeof createServerDiscovery>, 'allow' | 'skip' | 'refresh' | 'openSettings'>;

/** Searches the local network while the screen has the focus. */
export function useServerDiscovery(): DiscoveryState {
  const [{ store, focus, ...actions }] = useState(() => createServerDiscovery(discoveryBackend));
  useFocusEffect(focus);
  return { ...useStore(store), ...actions };
}
