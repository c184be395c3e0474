import { useEffect, useState } from 'react';
import { create } from 'zustand';

/** Of each kind, the newest last. */
const useHosts = create<Record<string, readonly object[]>>()(() => ({}));

const change = (kind: string, next: (hosts: readonly object[]) => readonly object[]) =>
  useHosts.setState((all) => ({ [kind]: next(all[kind] ?? []) }));

/**
 * For a host that several screens mount: true for the newest of its kind, which alone draws. That of the root does while
 * there is no other.
 */
export function useTopHost(kind: string, isRoot = false): boolean {
  const [host] = useState(() => ({}));
  useEffect(() => {
    change(kind, (hosts) => (isRoot ? [host, ...hosts] : [...hosts, host]));
    return () => change(kind, (hosts) => hosts.filter((it) => it !== host));
  }, [kind, host, isRoot]);
  return useHosts((all) => all[kind]?.at(-1) === host);
}
