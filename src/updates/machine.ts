import { isNewer } from './versions';

// Where an update stands: a new app package, or a new script over the air. Each has a store with one such state.

export type UpdateOffer = {
  version: string;
  notes: string[];
  /** When it was published, as its source says it. */
  date: string | null;
  build?: number;
  /** What runs is too old for the service. */
  required?: boolean;
  /** Of a script over the air. */
  id?: string;
};

export type UpdateStep = 'check' | 'download' | 'install';
export type UpdatePhase =
  | { kind: 'idle' | 'checking' | 'current' | 'available' | 'ready' | 'installing' | 'permission' }
  | { kind: 'downloading'; done: number; total: number }
  | { kind: 'error'; step: UpdateStep; message: string };

export type UpdateState = {
  source: 'app' | 'ota';
  /** What runs now. */
  current: string;
  currentBuild: number | null;
  phase: UpdatePhase;
  offer: UpdateOffer | null;
  /** Its card is to be shown. */
  open: boolean;
  /** The user asked for what it shows. */
  manual: boolean;
  /** The offer that the user put off. */
  later: string | null;
  checkedAt: number | null;
};

export type UpdateEvent =
  | { type: 'check'; manual: boolean }
  | { type: 'found'; offer: UpdateOffer; at: number }
  | { type: 'none'; at: number }
  /** `step`: whose failure it is. One that isn't under way any more says nothing. */
  | { type: 'failed'; message: string; step: UpdateStep }
  | { type: 'progress'; done: number; total: number }
  | {
      type:
        | 'install'
        | 'downloaded'
        | 'needs-permission'
        | 'restart'
        | 'installer-closed'
        | 'later'
        | 'close'
        | 'reopen'
        | 'remind';
    };

export const initialUpdateState = (
  current: string,
  later: string | null = null,
  currentBuild: number | null = null,
  source: UpdateState['source'] = 'app',
): UpdateState => ({
  source,
  current,
  currentBuild,
  phase: { kind: 'idle' },
  offer: null,
  open: false,
  manual: false,
  later,
  checkedAt: null,
});

const withBuild = (version: string, build: number | null | undefined) =>
  typeof build === 'number' ? `${version} (${build})` : version;
export const offerLabel = ({ version, build }: UpdateOffer): string => withBuild(version, build);
export const currentLabel = ({ current, currentBuild }: UpdateState): string =>
  withBuild(current, currentBuild);

function laterKey({ id, version, build }: UpdateOffer): string {
  return id || (typeof build === 'number' ? `${version}+${build}` : version);
}

function isNewerOffer({ id, version, build }: UpdateOffer, state: UpdateState): boolean {
  if (id) return true;
  return typeof build === 'number' && state.currentBuild !== null
    ? build > state.currentBuild
    : isNewer(version, state.current);
}

export const isBusy = ({ phase }: UpdateState): boolean =>
  phase.kind === 'downloading' || phase.kind === 'installing';

/** What "Try again" does. */
export function retryAction({ phase, source, offer }: UpdateState): 'check' | 'install' | 'restart' | null {
  if (phase.kind !== 'error') return null;
  if (!offer || phase.step === 'check') return 'check';
  if (source === 'app') return 'install';
  return phase.step === 'install' ? 'restart' : 'check';
}

/** What an event changes. Null: nothing, and the state stays the same object. */
type Change = Partial<UpdateState> | null;

/** After a step that came to nothing. What comes over the air is found and fetched in one go, by the next check. */
const atRest = ({ source, offer }: UpdateState): Partial<UpdateState> =>
  source === 'app' && offer ? { phase: { kind: 'available' } } : { phase: { kind: 'idle' }, offer: null };
const isUnwanted = ({ later }: UpdateState, offer: UpdateOffer) =>
  !offer.required && later === laterKey(offer);

function check(state: UpdateState, manual: boolean): Change {
  const { kind } = state.phase;
  if (kind === 'permission' && !manual) return null;
  if (kind === 'ready' || kind === 'checking' || isBusy(state))
    return manual ? { open: true, manual: true } : null;
  return { phase: { kind: 'checking' }, manual, open: manual || (state.open && !!state.offer) };
}

function none(state: UpdateState, at: number): Change {
  const { manual } = state;
  return { phase: { kind: manual ? 'current' : 'idle' }, offer: null, open: manual, checkedAt: at };
}

function found(state: UpdateState, offer: UpdateOffer, at: number): Change {
  if (!isNewerOffer(offer, state)) return none(state, at);
  const { source, manual, open, offer: before } = state;
  const staysOpen = open && !!before && laterKey(before) === laterKey(offer);
  return {
    phase: { kind: 'available' },
    offer,
    checkedAt: at,
    open: manual || (source === 'app' && (staysOpen || !isUnwanted(state, offer))),
  };
}

const DURING = { check: 'checking', download: 'downloading', install: 'installing' } as const;

function failed(state: UpdateState, step: UpdateStep, text: string): Change {
  const { phase, source, manual } = state;
  if (phase.kind !== DURING[step]) return null;
  const isQuiet = step === 'check' || (step === 'download' && source === 'ota');
  if (isQuiet && !manual) return atRest(state);
  return { phase: { kind: 'error', step, message: text.trim() || 'Unknown error.' }, open: true };
}

function install({ source, phase, offer }: UpdateState): Change {
  if (!offer || (source === 'ota' && phase.kind !== 'available')) return null;
  const start: UpdatePhase = { kind: 'downloading', done: 0, total: 0 };
  return source === 'app' ? { phase: start, open: true } : { phase: start };
}

function downloaded(state: UpdateState): Change {
  const { source, offer, manual, open } = state;
  if (source === 'app' || !offer) return { phase: { kind: 'installing' } };
  return { phase: { kind: 'ready' }, open: open || manual || !isUnwanted(state, offer) };
}

/** An open download over the air goes on behind a closed card. */
function closed(state: UpdateState): Partial<UpdateState> {
  const { source, phase, offer } = state;
  const unseen = { open: false, manual: false };
  if (phase.kind !== 'error' && phase.kind !== 'current' && phase.kind !== 'permission') return unseen;
  const isFetched = source === 'ota' && offer && phase.kind === 'error' && phase.step === 'install';
  return { ...unseen, ...(isFetched ? { phase: { kind: 'ready' } } : atRest(state)) };
}

function changeBy(state: UpdateState, event: UpdateEvent): Change {
  const { phase, source, offer, open } = state;
  switch (event.type) {
    case 'check':
      return check(state, event.manual);
    case 'found':
      return isBusy(state) ? null : found(state, event.offer, event.at);
    case 'none':
      return isBusy(state) ? null : none(state, event.at);
    case 'failed':
      return failed(state, event.step, event.message);
    case 'install':
      return isBusy(state) ? null : install(state);
    case 'progress':
      return phase.kind === 'downloading'
        ? { phase: { ...phase, done: event.done, total: event.total } }
        : null;
    case 'downloaded':
      return phase.kind === 'downloading' ? downloaded(state) : null;
    case 'needs-permission':
      return phase.kind === 'installing' ? { phase: { kind: 'permission' }, open: true } : null;
    case 'restart':
      return phase.kind === 'ready' ? { phase: { kind: 'installing' }, open: true } : null;
    case 'installer-closed':
      return phase.kind === 'installing' && offer ? { phase: { kind: 'available' } } : null;
    case 'later':
      return isBusy(state) ? null : { ...closed(state), ...(offer && { later: laterKey(offer) }) };
    case 'close':
      return isBusy(state) && !(source === 'ota' && phase.kind === 'downloading') ? null : closed(state);
    case 'reopen':
      return offer ? { open: true, manual: true } : null;
    case 'remind':
      return offer && !open && phase.kind === 'ready' ? { open: true, manual: false } : null;
  }
}

/** Gives the same object where the event changes nothing. */
export function updateReducer(state: UpdateState, event: UpdateEvent): UpdateState {
  const change = changeBy(state, event);
  return change ? { ...state, ...change } : state;
}
