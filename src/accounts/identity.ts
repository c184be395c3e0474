import { device } from '@/platform/device';
import { fillRandom } from '@/platform/random';
import { readOta } from '@/platform/updates';
import { secureStore, storage } from './stores';

/** What the app tells a server about itself in every request. */
export type ClientIdentity = { client: string; device: string; deviceId: string; version: string };

/** The over-the-air update that runs in place of the app's own script. */
export type RunningOta = { id: string; createdAt: Date | null };

const DEVICE_ID_KEY = 'device.id';

let identity: ClientIdentity | undefined;

export function clientIdentity(): ClientIdentity {
  identity ??= {
    client: 'Quorvane',
    device: device.modelName || device.deviceName || 'Device',
    deviceId: readDeviceId(),
    version: versionWithOta(device.appVersion || '0.1.0', runningOta()),
  };
  return identity;
}

/**
 * A backup restored on a second device brings the id along, but not its copy in the secure store. The second
 * device then takes an id of its own: with a shared one, each sign-in would end the other device's session.
 */
function readDeviceId(): string {
  const known = storage.getString(DEVICE_ID_KEY);
  if (known && secureStore.get(DEVICE_ID_KEY) === known) return known;
  let id = randomId();
  try {
    secureStore.set(DEVICE_ID_KEY, id);
  } catch {
    id = known || id; // without a copy there is nothing to compare with: a lasting id is worth more
  }
  try {
    storage.set(DEVICE_ID_KEY, id);
  } catch {
    // Without room on the device, the id lasts for this run.
  }
  return id;
}

/** A random UUID (version 4). */
export function randomId(): string {
  const bytes = new Uint8Array(16);
  fillRandom(bytes);
  const hex = Array.from(bytes, (byte, i) => {
    if (i === 6) return (byte & 0x0f) | 0x40;
    return i === 8 ? (byte & 0x3f) | 0x80 : byte;
  })
    .map((byte) => byte.toString(16).padStart(2, '0'))
    .join('');
  return hex.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
}

export function runningOta(): RunningOta | null {
  const { enabled, embedded, updateId, createdAt } = readOta();
  return enabled && !embedded && updateId ? { id: updateId.slice(0, 8), createdAt } : null;
}

export const runtimeVersionNow = (): string | null => readOta().runtimeVersion || null;

const versionWithOta = (version: string, ota: RunningOta | null): string =>
  ota ? `${version}+${ota.id}` : version;

export function otaLabel(ota: RunningOta | null): string | null {
  if (!ota) return null;
  const date = ota.createdAt?.toLocaleDateString('en-GB', { day: 'numeric', month: 'short' });
  return date ? `Update ${ota.id}, ${date}` : `Update ${ota.id}`;
}

export function buildAuthHeader(
  { client, device, deviceId, version }: ClientIdentity,
  token?: string | null,
): string {
  const pairs = { Client: client, Device: device, DeviceId: deviceId, Version: version, Token: token };
  const written = Object.entries(pairs).flatMap(([name, value]) =>
    name === 'Token' && !value ? [] : `${name}="${encodeURIComponent(value ?? '')}"`,
  );
  return `MediaBrowser ${written.join(', ')}`;
}
