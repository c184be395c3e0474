import { secureStore } from '@/accounts/stores';
import { isObject } from '@/basics/guards';
import type { IptvProvider, ProviderSecrets } from './records';
import { placeOf } from './store';
import type { XtreamLogin } from './xtream';

const FIELDS = ['username', 'password', 'playlistUrl', 'guideUrl', 'playlistGuideUrl'] as const;

const keyOf = (id: string, scope?: string) => `iptv.${placeOf(id, scope)}`;

export function readSecrets(id: string): ProviderSecrets {
  const secrets: ProviderSecrets = {};
  try {
    const stored: unknown = JSON.parse(secureStore.get(keyOf(id)) || 'null');
    for (const field of FIELDS) {
      const value = isObject(stored) && stored[field];
      if (value && typeof value === 'string') secrets[field] = value;
    }
  } catch {
    // damaged: the user signs in to the provider again
  }
  return secrets;
}

export const writeSecrets = (id: string, secrets: ProviderSecrets): void =>
  secureStore.set(keyOf(id), JSON.stringify(secrets));
/** `scope`: of another account than the one signed in. */
export const removeSecrets = (id: string, scope?: string): void => secureStore.remove(keyOf(id, scope));

export const xtreamLogin = (
  { kind, server }: IptvProvider,
  { username, password }: ProviderSecrets,
): XtreamLogin | null =>
  kind === 'xtream' && server && username && password ? { server, username, password } : null;
