import { expect, test } from 'vitest';
import {
  initialUpdateState,
  retryAction,
  type UpdateEvent,
  type UpdateOffer,
  type UpdatePhase,
  type UpdateState,
  updateReducer,
} from './machine';

const offer: UpdateOffer = { version: '2.1.0', build: 210, notes: [], date: null };
const other = { ...offer, build: 211 };
const script: UpdateOffer = { version: '', id: 'abc', notes: [], date: null };
const app = initialUpdateState('2.0.0', null, 200);
const ota = initialUpdateState('Built-in version', null, null, 'ota');

const at = 5;
const phase = (kind: Exclude<UpdatePhase['kind'], 'downloading' | 'error'>): Partial<UpdateState> => ({
  phase: { kind },
});
const loading = { phase: { kind: 'downloading', done: 0, total: 0 } } as const;
const failure = (step: 'check' | 'download' | 'install'): Partial<UpdateState> => ({
  phase: { kind: 'error', step, message: 'Off' },
});
const fails = (step: 'check' | 'download' | 'install'): UpdateEvent => ({
  type: 'failed',
  step,
  message: ' Off ',
});
const found = (it: UpdateOffer): UpdateEvent => ({ type: 'found', offer: it, at });
const check = (manual: boolean): UpdateEvent => ({ type: 'check', manual });
const shown = { open: true, manual: true };

type Row = [
  from: Partial<UpdateState>,
  event: UpdateEvent | UpdateEvent['type'],
  change: Partial<UpdateState> | null,
];
const NOTHING = null;

const forApps: Row[] = [
  [phase('idle'), check(false), { ...phase('checking') }],
  [phase('idle'), check(true), { ...phase('checking'), ...shown }],
  [{ ...phase('available'), offer, open: true }, check(false), phase('checking')],
  [{ ...phase('current'), open: true }, check(false), { ...phase('checking'), open: false }],
  [{ ...phase('permission'), offer }, check(false), NOTHING],
  [{ ...phase('permission'), offer }, check(true), { ...phase('checking'), ...shown }],
  [loading, check(false), NOTHING],
  [{ ...loading, offer }, check(true), shown],
  [phase('checking'), found(offer), { ...phase('available'), offer, open: true, checkedAt: at }],
  [
    { ...phase('checking'), later: '2.1.0+210' },
    found(offer),
    { ...phase('available'), offer, checkedAt: at },
  ],
  [
    { ...phase('checking'), later: '2.1.0+210' },
    found(other),
    { ...phase('available'), offer: other, open: true, checkedAt: at },
  ],
  [
    { ...phase('checking'), later: '2.1.0+210' },
    found({ ...offer, required: true }),
    { ...phase('available'), offer: { ...offer, required: true }, open: true, checkedAt: at },
  ],
  [
    { ...phase('checking'), ...shown, offer },
    found({ ...offer, build: 200 }),
    { ...phase('current'), offer: null, checkedAt: at },
  ],
  [{ ...loading, offer }, found(other), NOTHING],
  [phase('checking'), { type: 'none', at }, { ...phase('idle'), checkedAt: at }],
  [{ ...phase('checking'), offer }, fails('check'), phase('available')],
  [{ ...phase('checking'), ...shown }, fails('check'), failure('check')],
  // A look for a newer one, while this one loads.
  [{ ...loading, offer }, fails('check'), NOTHING],
  [{ ...phase('installing'), offer }, fails('check'), NOTHING],
  [{ ...loading, offer }, fails('download'), { ...failure('download'), open: true }],
  [{ ...phase('installing'), offer }, fails('install'), { ...failure('install'), open: true }],
  [
    { ...phase('checking'), ...shown },
    { type: 'failed', step: 'check', message: ' ' },
    { phase: { kind: 'error', step: 'check', message: 'Unknown error.' } },
  ],
  [phase('idle'), 'install', NOTHING],
  [{ ...failure('download'), offer }, 'install', { ...loading, open: true }],
  [
    { ...loading, offer },
    { type: 'progress', done: 3, total: 9 },
    { phase: { kind: 'downloading', done: 3, total: 9 } },
  ],
  [phase('idle'), { type: 'progress', done: 3, total: 9 }, NOTHING],
  [{ ...loading, offer }, 'downloaded', phase('installing')],
  [{ ...phase('installing'), offer }, 'needs-permission', { ...phase('permission'), open: true }],
  [{ ...phase('installing'), offer }, 'installer-closed', phase('available')],
  [
    { ...phase('permission'), offer, ...shown },
    'later',
    { ...phase('available'), open: false, manual: false, later: '2.1.0+210' },
  ],
  [
    { ...phase('current'), ...shown, later: 'old' },
    'later',
    { ...phase('idle'), open: false, manual: false },
  ],
  [{ ...loading, offer, open: true }, 'close', NOTHING],
  [{ ...phase('available'), offer }, 'reopen', shown],
  [phase('idle'), 'reopen', NOTHING],
];

const forScripts: Row[] = [
  [phase('checking'), found(script), { ...phase('available'), offer: script, checkedAt: at }],
  [{ ...phase('available'), offer: script }, 'install', loading],
  [{ ...phase('ready'), offer: script }, 'install', NOTHING],
  [{ ...loading, offer: script }, 'downloaded', { ...phase('ready'), open: true }],
  [{ ...loading, offer: script, later: 'abc' }, 'downloaded', phase('ready')],
  [{ ...loading, offer: script }, fails('download'), { ...phase('idle'), offer: null }],
  [{ ...loading, offer: script, ...shown }, fails('download'), failure('download')],
  [{ ...loading, offer: script, ...shown }, 'close', { open: false, manual: false }],
  // Nothing loads it any more, so nothing may say that it does.
  [
    { ...failure('download'), offer: script, ...shown },
    'later',
    { ...phase('idle'), offer: null, open: false, manual: false, later: 'abc' },
  ],
  [{ ...phase('checking'), offer: script }, fails('check'), { ...phase('idle'), offer: null }],
  [{ ...phase('ready'), offer: script }, 'restart', { ...phase('installing'), open: true }],
  [
    { ...failure('install'), offer: script, ...shown },
    'later',
    { ...phase('ready'), open: false, manual: false, later: 'abc' },
  ],
  [{ ...phase('ready'), offer: script }, 'remind', { open: true }],
  [{ ...phase('ready'), offer: script, open: true }, 'remind', NOTHING],
];

const cases = [
  ...forApps.map((row) => [app, ...row] as const),
  ...forScripts.map((row) => [ota, ...row] as const),
];
test.each(cases)('$source: %j, then %j', (start, from, told, change) => {
  const state = { ...start, ...from };
  const next = updateReducer(state, (typeof told === 'string' ? { type: told } : told) as UpdateEvent);
  if (change) expect(next).toEqual({ ...state, ...change });
  else expect(next).toBe(state);
});

test.each([
  [app, failure('check'), 'check'],
  [app, failure('download'), 'install'],
  [ota, failure('download'), 'check'],
  [ota, failure('install'), 'restart'],
  [app, phase('available'), null],
])('"Try again" for %#', (start, from, action) => {
  expect(retryAction({ ...start, offer, ...from })).toBe(action);
});
