import { useSyncExternalStore } from 'react';
import type { Scheme } from './colorScheme';

export { StatusBar } from 'expo-status-bar';

const dark = matchMedia('(prefers-color-scheme: dark)');
const listeners = new Set<() => void>();
let override: Scheme | null = null;
dark.addEventListener('change', () => tell());

function tell() {
  document.documentElement.style.colorScheme = override ?? 'light dark';
  for (const listener of [...listeners]) listener();
}

function subscribe(listener: () => void) {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export const systemScheme = (): Scheme | null => override ?? (dark.matches ? 'dark' : 'light');
export const useSystemScheme = (): Scheme | null =>
  useSyncExternalStore(subscribe, systemScheme, systemScheme);

export function setSchemeOverride(scheme: Scheme | 'unspecified'): void {
  override = scheme === 'unspecified' ? null : scheme;
  tell();
}

export function setRootBackground(color: string): void {
  document.body.style.backgroundColor = color;
  let meta = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]');
  if (!meta) {
    meta = document.createElement('meta');
    meta.name = 'theme-color';
    document.head.append(meta);
  }
  meta.content = color;
}
