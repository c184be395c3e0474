import type { NetworkInterface } from './nativeModules';
import type { Nearby } from './nearby';
import { MeadowDevice } from './web/meadowDevice';
import { startParameter } from './web/startParameter';

const meadow = startParameter('meadow');
const device = meadow ? new MeadowDevice(meadow) : null;

/** A browser can't be called: the sandbox's meadow passes all on, where the start address names it. */
export const nearby: Nearby | null = device;
export const ownAddresses = (): NetworkInterface[] => device?.interfaces() ?? [];
