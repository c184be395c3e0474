import { secureStore } from '@/accounts/stores';
import type { ExtensionManifest, ExtensionSetting } from './format/manifest';

// Passwords and keys that an extension asks for never enter its record: the device's key store has them.

export const isSecret = (setting: ExtensionSetting): boolean => setting.type === 'text' && !!setting.secret;

export const secretsOf = ({ contributes }: Pick<ExtensionManifest, 'contributes'>): string[] =>
  (contributes.settings ?? []).filter(isSecret).map(({ key }) => key);

const secretKey = (extId: string, key: string, account?: string | null): string =>
  account ? `ext.acct.${account}.${extId}.${key}` : `ext.${extId}.${key}`;

/** Secrets from before there were accounts lie under no account. */
export const readSecret = (extId: string, key: string, account?: string | null): string | null =>
  (account ? secureStore.get(secretKey(extId, key, account)) : null) ??
  secureStore.get(secretKey(extId, key));

/** False when the device refuses to keep it. */
export function writeSecret(extId: string, key: string, text: string, account: string | null): boolean {
  try {
    secureStore.set(secretKey(extId, key, account), text);
    return true;
  } catch {
    return false;
  }
}

export function removeSecret(extId: string, key: string, account: string | null): void {
  try {
    secureStore.remove(secretKey(extId, key, account));
  } catch {}
}
