// The router reads the address and the stores as soon as it loads: both must be in order by then.
import './src/platform/web/headStart';
import './src/platform/history';
import { kvReady } from './src/platform/kv';
import { secureReady } from './src/platform/secure';
import './src/platform/web/draggedMouse';
import './src/platform/web/pageStyle';

// React Native comes only then, too. A browser refuses one of its style rules; whoever measures with DevTools would see
// the browser read every script again that still runs at that moment, and this one holds the whole app.
Promise.all([kvReady, secureReady]).then(() => {
  require('./src/platform/web/letters');
  if (__DEV__) require('expo-router/entry');
  // The same, but the first page is drawn at one go: the router lets presses in between, and there is nothing to press yet.
  else require('expo').registerRootComponent(require('expo-router/build/qualified-entry').App);
});
