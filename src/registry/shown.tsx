import { memo, type ReactNode, useLayoutEffect, useState } from 'react';
import { type Told, useEntries } from './faces';
import type { Registry } from './registry';

type Answers<T> = ReadonlyMap<Told<T>, ReturnType<Told<T>['useShown']>>;

/**
 * What shows of a registry now. Entries may come later, but a component's hooks must always be the same ones: theirs run
 * in `late`, which the component draws anywhere.
 */
export function useShown<T extends object>(registry: Registry<Told<T>>): { shown: T[]; late: ReactNode } {
  // The hooks stand in a loop.
  'use no memo';
  const entries = useEntries(registry);
  const [first] = useState(entries);
  const [later, setLater] = useState<Answers<T>>(new Map());
  const told = new Map(later);
  // biome-ignore lint/correctness/useHookAtTopLevel: the first entries stay the same
  for (const entry of first) told.set(entry, entry.useShown());
  return {
    shown: entries.flatMap((entry) => told.get(entry) ?? []),
    late: entries
      .filter((entry) => !first.includes(entry))
      .map((entry) => <Latecomer key={keyOf(entry)} entry={entry as Told<object>} tell={setLater as Tell} />),
  };
}

/** An entry that replaces another has its id, but hooks of its own. */
const keys = new WeakMap<object, number>();
let lastKey = 0;
function keyOf(entry: object): number {
  const key = keys.get(entry) ?? ++lastKey;
  keys.set(entry, key);
  return key;
}

type Tell = (change: (answers: Answers<object>) => Answers<object>) => void;

/** Drawn again only for what its own hook hears: it may tell a new object each time. */
const Latecomer = memo(({ entry, tell }: { entry: Told<object>; tell: Tell }) => {
  // The hook comes with the entry.
  'use no memo';
  const shown = entry.useShown();
  useLayoutEffect(() => tell((answers) => new Map(answers).set(entry, shown)), [entry, shown, tell]);
  return null;
});
