/** The keys of a TV remote, of a hardware keyboard and of the platform's back key. */
export type TvKeyName =
  | 'left'
  | 'right'
  | 'up'
  | 'down'
  | 'select'
  | 'playPause'
  | 'play'
  | 'pause'
  | 'rewind'
  | 'fastForward'
  | 'channelUp'
  | 'channelDown'
  | 'back';

/** "press" is one short press; "holdStart" and "holdEnd" begin and end a long one. */
export type TvKey = { key: TvKeyName; phase: 'press' | 'holdStart' | 'holdEnd' };

const KEY_UP = 1;

const HOLDS = new Map<string, TvKeyName>([
  ['longLeft', 'left'],
  ['longRight', 'right'],
  ['longUp', 'up'],
  ['longDown', 'down'],
  ['longSelect', 'select'],
  ['longRewind', 'rewind'],
  ['longFastForward', 'fastForward'],
]);

const PRESSES = new Map<string, TvKeyName>([
  ['left', 'left'],
  ['right', 'right'],
  ['up', 'up'],
  ['down', 'down'],
  ['select', 'select'],
  ['playPause', 'playPause'],
  ['play', 'play'],
  ['pause', 'pause'],
  ['rewind', 'rewind'],
  ['fastForward', 'fastForward'],
  ['channelUp', 'channelUp'],
  ['channelDown', 'channelDown'],
  ['next', 'channelUp'],
  ['previous', 'channelDown'],
]);

/** A TV tells of a short press once the key comes up again. */
export function tvKeyFromEvent(event: { eventType: string; eventKeyAction?: number | null }): TvKey | null {
  const held = HOLDS.get(event.eventType);
  if (held) return { key: held, phase: event.eventKeyAction === KEY_UP ? 'holdEnd' : 'holdStart' };
  const pressed = PRESSES.get(event.eventType);
  return pressed ? { key: pressed, phase: 'press' } : null;
}

/** Two presses of one key at most this far apart are a double press (ms). */
export const DOUBLE_PRESS_MS = 400;

export type PressMemory = { key: TvKeyName | null; at: number };
const NO_PRESS: PressMemory = { key: null, at: 0 };

/** A third quick press begins a new pair. */
function registerPress(
  memory: PressMemory,
  key: TvKeyName,
  at: number,
): { double: boolean; memory: PressMemory } {
  const gap = at - memory.at;
  const double = key === memory.key && gap >= 0 && gap <= DOUBLE_PRESS_MS;
  return { double, memory: double ? NO_PRESS : { key, at } };
}

export function createDoublePress() {
  let memory = NO_PRESS;
  return {
    press(key: TvKeyName, at = Date.now()): boolean {
      const result = registerPress(memory, key, at);
      memory = result.memory;
      return result.double;
    },
    reset() {
      memory = NO_PRESS;
    },
  };
}
