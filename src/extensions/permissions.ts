import { isObject, own } from '@/basics/guards';
import type { ExtensionManifest, Permission } from './format/manifest';
import { safeHost } from './origin';

/** The permissions that the user can refuse. */
export const GRANT_KEYS = ['itemPath', 'jellyfinToken', 'playback', 'downloads'] as const;
export type GrantKey = (typeof GRANT_KEYS)[number];
export type ExtensionGrants = Record<GrantKey, boolean>;

export const grantKeyOf = (permission: string): GrantKey | null =>
  GRANT_KEYS.find((key) => key === permission) ?? null;

/** A switch counts only while the manifest still asks for its permission. */
export const hasGrant = (
  { grants, manifest }: { grants: ExtensionGrants; manifest: Pick<ExtensionManifest, 'permissions'> },
  key: GrantKey,
): boolean => grants[key] === true && manifest.permissions.includes(key);

export function readGrants(stored: unknown, permissions: readonly string[]): ExtensionGrants {
  const grants = isObject(stored) ? stored : {};
  const orAsked = (key: GrantKey) => {
    const grant = grants[key];
    return typeof grant === 'boolean' ? grant : permissions.includes(key);
  };
  return {
    itemPath: grants.itemPath === true,
    jellyfinToken: grants.jellyfinToken === true,
    playback: orAsked('playback'),
    downloads: orAsked('downloads'),
  };
}

type ConsentText = { title: string; detail: string; sensitive: boolean };

export function describePermission(
  permission: string,
  { name, baseUrl }: Pick<ExtensionManifest, 'name' | 'baseUrl'>,
): ConsentText | undefined {
  const host = safeHost(baseUrl);
  const texts: Record<Permission, ConsentText> = {
    network: {
      title: `Connect to ${host}`,
      detail: `${name} receives the requests of its own buttons and rows. The app sends nothing to other addresses.`,
      sensitive: false,
    },
    itemPath: {
      title: 'Read file paths',
      detail: `${name} receives the file path on the server of the items you use it on.`,
      sensitive: false,
    },
    jellyfinToken: {
      title: `${name} can act as you on your Jellyfin server`,
      detail: `The app sends your sign-in token and the server address with each request to ${host}. With the token, ${name} can do all that you can do on the server. Allow this only for an extension that you trust.`,
      sensitive: true,
    },
    playback: {
      title: `Play media from ${host}`,
      detail: `The app plays video and audio from ${host} and tells ${name} how far you watched.`,
      sensitive: false,
    },
    downloads: {
      title: `Save files from ${host}`,
      detail: `${name} can offer files that the app saves on this device.`,
      sensitive: false,
    },
  };
  return own(texts, permission);
}
