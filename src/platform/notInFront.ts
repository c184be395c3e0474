import { AppRegistry } from 'react-native';
import { quorvaneAndroid } from './nativeModules';

// Behind other apps, in the small window and behind a dark screen Android stops an app's timers and its drawing. They
// go on as long as a task like this one runs; what it does doesn't matter. In the small window only the timers do.
AppRegistry.registerHeadlessTask('QuorvaneKeepRunning', () => () => new Promise(() => {}));

export type Reason = 'video' | 'music' | 'downloads' | 'together';
const reasons = new Set<Reason>();

/** Each part asks for itself, from the moment that it has something to do until it is done. */
export function keepRunning(reason: Reason, on: boolean): void {
  if (on === reasons.has(reason)) return;
  if (on) reasons.add(reason);
  else reasons.delete(reason);
  quorvaneAndroid?.keepRunning(reasons.size > 0);
  // What plays or loads has a service of its own, without which Android freezes the app after seconds.
  if (reason === 'together') quorvaneAndroid?.stayForOthers(on);
}

/** Headphones were pulled out: nobody wants to hear more. */
export function onHeadphonesOut(listener: () => void): void {
  quorvaneAndroid?.addListener('onHeadphonesOut', listener);
}

/** The small window was closed, or the app swiped away: nobody watches any more. */
export function onWindowClosed(listener: () => void): void {
  quorvaneAndroid?.addListener('onWindowClosed', listener);
}
