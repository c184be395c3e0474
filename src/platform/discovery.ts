import { requireOptionalNativeModule } from 'expo';
import type { QuorvaneDiscovery } from './nativeModules';

/** Finds servers on the network. */
export const discovery = requireOptionalNativeModule<QuorvaneDiscovery>('QuorvaneDiscovery');
