// The router reads the address and the stores as soon as it loads: both must be in order by then.
import './src/platform/history';
import { kvReady } from './src/platform/kv';
import { secureReady } from './src/platform/secure';
import './src/platform/web/draggedMouse';
import './src/platform/web/letters';
import './src/platform/web/pageStyle';

Promise.all([kvReady, secureReady]).then(() => require('expo-router/entry'));
