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
  drawInLargeSteps();
  require('expo-router/entry');
});

/** React lets the browser in every 5 ms, so that it hears presses. As the app starts there is nothing to press yet. */
function drawInLargeSteps() {
  const { unstable_forceFrameRate } = require('scheduler');
  unstable_forceFrameRate(10);
  setTimeout(() => unstable_forceFrameRate(0), 1000);
}
