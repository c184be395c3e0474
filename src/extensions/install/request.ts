import { create } from 'zustand';
import { createGate } from '@/net/gates';
import { host, messageOf } from '../host';
import { extensionsState, getExtension, useExtensions } from '../store';
import type { ExtensionOffer } from '../sync/merge';
import { type InstallCandidate, loadManifest } from './loadManifest';

// One request at a time: the extensions that wait for the user's consent, whoever proposed them.

const MAX_ADDRESSES = 10;

export type InstallRequestEntry = {
  /** The address as it was typed or received. */
  input: string;
  candidate?: InstallCandidate;
  error?: string;
  done?: boolean;
};

type InstallRequest = {
  /** "account": the user has them on another device. */
  source: 'user' | 'account';
  entries: InstallRequestEntry[];
  loading: boolean;
  installing: boolean;
  /** Why the last try ended before its end. */
  notice: string | null;
};

type InstallOutcome =
  | { kind: 'none' }
  | { kind: 'done'; names: string[] }
  | { kind: 'partial'; added: string[]; failed: string; message: string };

type Loader = (address: string) => Promise<InstallCandidate>;

const EMPTY: InstallRequest = {
  source: 'user',
  entries: [],
  loading: false,
  installing: false,
  notice: null,
};
export const useInstallRequest = create<InstallRequest>()(() => EMPTY);

const gate = createGate();
let latest = gate.begin();

async function loadInstallRequest(
  addresses: readonly string[],
  loader: Loader = loadManifest,
  source: InstallRequest['source'] = 'user',
): Promise<void> {
  const token = gate.begin();
  latest = token;
  useInstallRequest.setState({
    ...EMPTY,
    source,
    entries: addresses.map((input) => ({ input })),
    loading: true,
  });
  const entries = await Promise.all(
    addresses.map((input) =>
      loader(input).then(
        (candidate) => ({ input, candidate }),
        (failure) => ({ input, error: messageOf(failure, 'Cannot load this extension.') }),
      ),
    ),
  );
  if (gate.current(token)) useInstallRequest.setState({ entries, loading: false });
}

/** Shows the user what is at these addresses. */
export async function requestInstall(
  addresses: readonly string[],
  source?: InstallRequest['source'],
  loader?: Loader,
): Promise<void> {
  const distinct = new Set(addresses.map((address) => address.trim()).filter(Boolean));
  if (!distinct.size) return;
  const loading = loadInstallRequest([...distinct].slice(0, MAX_ADDRESSES), loader, source);
  host.openConsent();
  await loading;
}

export function cancelInstallRequest(): void {
  gate.cancel();
  useInstallRequest.setState(EMPTY);
}

// What one user was asked is no question for the next one.
useExtensions.subscribe(({ account }, before) => {
  if (account !== before.account && useInstallRequest.getState().entries.length) cancelInstallRequest();
});

export const installFromInvite = (manifestUrls: readonly string[]): Promise<void> =>
  requestInstall(
    manifestUrls.filter((url) => !extensionsState().list.some(({ manifestUrl }) => manifestUrl === url)),
  );

/** Offers what the user has on another device. An address that serves another extension by now offers just that. */
export function installFromAccount(offers: readonly ExtensionOffer[]): Promise<void> {
  const missing = offers.filter(
    ({ id, manifestUrl }) =>
      !getExtension(id) && !extensionsState().list.some((installed) => installed.manifestUrl === manifestUrl),
  );
  const load: Loader = async (url) => {
    const candidate = await loadManifest(url);
    const offer = missing.find(({ id, manifestUrl }) => manifestUrl === url && id === candidate.manifest.id);
    return offer ? { ...candidate, fromAccount: offer.val } : candidate;
  };
  return requestInstall(
    missing.map(({ manifestUrl }) => manifestUrl),
    'account',
    load,
  );
}

export const pendingCandidates = (entries: readonly InstallRequestEntry[]): InstallCandidate[] =>
  entries.flatMap(({ candidate, done }) => (candidate && !done ? candidate : []));

const noticeFor = (added: readonly string[], failed: string, message: string) => {
  const verb = added.length === 1 ? 'is' : 'are';
  const before = added.length ? `${added.join(', ')} ${verb} on. ` : '';
  return `${before}${failed} could not be added: ${message}`;
};

/** Installs what was loaded, one after the other. After a failure another try goes on with the one that failed. */
export async function confirmInstallRequest(
  installOne: (candidate: InstallCandidate) => Promise<void>,
): Promise<InstallOutcome> {
  const token = latest;
  const { entries, loading, installing } = useInstallRequest.getState();
  const candidates = pendingCandidates(entries);
  if (!gate.current(token) || loading || installing || !candidates.length) return { kind: 'none' };
  useInstallRequest.setState({ installing: true, notice: null });
  const names: string[] = [];
  for (const candidate of candidates) {
    const { name } = candidate.manifest;
    try {
      await installOne(candidate);
    } catch (failure) {
      if (!gate.current(token)) return { kind: 'none' };
      const message = noticeFor(names, name, messageOf(failure, 'The install failed.'));
      useInstallRequest.setState({ installing: false, notice: message });
      return { kind: 'partial', added: names, failed: name, message };
    }
    names.push(name);
    if (!gate.current(token)) return { kind: 'none' };
    useInstallRequest.setState((state) => ({
      entries: state.entries.map((entry) =>
        entry.candidate?.manifestUrl === candidate.manifestUrl ? { ...entry, done: true } : entry,
      ),
    }));
  }
  useInstallRequest.setState({ installing: false });
  return { kind: 'done', names };
}
