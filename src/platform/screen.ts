import { activateKeepAwakeAsync, deactivateKeepAwake } from 'expo-keep-awake';
import * as ScreenOrientation from 'expo-screen-orientation';

const TAG = 'quorvane';

export function keepScreenOn(on: boolean): void {
  (on ? activateKeepAwakeAsync(TAG) : deactivateKeepAwake(TAG)).catch(() => {});
}

export type Orientation = 'landscape' | 'portrait' | 'any';

/** Holds the screen in an orientation; "any" gives it back to the device. */
export function lockOrientation(to: Orientation): void {
  const { OrientationLock } = ScreenOrientation;
  const done =
    to === 'any'
      ? ScreenOrientation.unlockAsync()
      : ScreenOrientation.lockAsync(
          to === 'landscape' ? OrientationLock.LANDSCAPE : OrientationLock.PORTRAIT_UP,
        );
  done.catch(() => {});
}
