import type { AudioControls } from './controls';

/** Being built: until then it can't be had. */
export function audioSession(): AudioControls {
  throw new Error('Music does not play in this version yet.');
}
