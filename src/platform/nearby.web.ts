import type { NetworkInterface } from './nativeModules';
import type { Nearby } from './nearby';
import { MeadowDevice, newAddress } from './web/meadowDevice';
import { startParameter } from './web/startParameter';

const meadow = startParameter('meadow');

/** A page that is loaded again is still the same device. */
function ownAddress(): string {
  const address = sessionStorage.getItem('meadow-address') ?? newAddress();
  sessionStorage.setItem('meadow-address', address);
  return address;
}
const device = meadow ? new MeadowDevice(meadow, ownAddress()) : null;

/** A browser can't be called: the sandbox's meadow passes all on, where the start address names it. */
export const nearby: Nearby | null = device;
export const ownAddresses = (): NetworkInterface[] => device?.interfaces() ?? [];
