import type { Chance } from '../sandbox/seed/random';
import type { Fault } from '../sandbox/workbench';

/** What can stand between the app and a server for a while. */
const TROUBLES: Record<string, (luck: Chance) => Omit<Fault, 'path'>> = {
  errors: (luck) => ({ status: luck.pick([400, 403, 404, 429, 500, 502, 503]) }),
  'a slow line': (luck) => ({ delayMs: luck.whole(300, 6000) }),
  'lost connections': () => ({ drop: true }),
  'half answers': () => ({ cut: true }),
  "a hotel's page": () => ({ html: true }),
  'wrong data': (luck) => ({ json: luck.pick([{}, [], null, 'x', { Items: 5 }, { Items: [null] }]) }),
};

/** All requests, or those of one kind. */
const PATHS = [
  '.',
  '.',
  '^/(Items|UserViews|UserItems|Shows)',
  '^/Sessions',
  '^/Videos|PlaybackInfo',
  'Images',
];

export function anyTrouble(luck: Chance): { name: string; fault: Fault } {
  const kind = luck.pick(Object.keys(TROUBLES));
  const path = luck.pick(PATHS);
  const times = luck.next() < 0.5 ? luck.whole(1, 8) : undefined;
  return {
    name: `${kind} for ${path}${times ? `, ${times} times` : ''}`,
    fault: { path, times, ...TROUBLES[kind]?.(luck) },
  };
}
