/** A small repeatable source of chance: the same seed gives the same library and the same pictures. */
export const chance = (seed: string) => {
  let state = 0x811c9dc5;
  for (let i = 0; i < seed.length; i++) state = Math.imul(state ^ seed.charCodeAt(i), 0x01000193);
  const next = () => {
    state = (state + 0x6d2b79f5) | 0;
    let t = Math.imul(state ^ (state >>> 15), 1 | state);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 4294967296;
  };
  return {
    next,
    /** From low up to high, high left out. */
    between: (low: number, high: number) => low + next() * (high - low),
    whole: (low: number, high: number) => Math.floor(low + next() * (high - low + 1)),
    pick: <T>(list: readonly T[]): T => list[Math.floor(next() * list.length)] as T,
    some<T>(list: readonly T[], count: number): T[] {
      const rest = [...list];
      const found: T[] = [];
      while (found.length < count && rest.length)
        found.push(rest.splice(Math.floor(next() * rest.length), 1)[0] as T);
      return found;
    },
  };
};
export type Chance = ReturnType<typeof chance>;
