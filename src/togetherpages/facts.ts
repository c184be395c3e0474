import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { NetworkFacts } from '@/platform/network';
import type { TogetherState } from '@/together/store';
import type { Findable, SessionTarget, Who } from './start';

/** What the sheet asks before a session starts. */
export type Step =
  | { name: 'main' }
  | { name: 'who'; target: SessionTarget | null; who: Who | null; findable: Findable; busy: boolean };
export const MAIN: Step = { name: 'main' };

export type SheetEnv = {
  /** Rooms nearby are possible here. */
  nearbyOn: boolean;
  /** As the sheet opened; null until it is known. */
  network: NetworkFacts | null;
  /** Nobody was found for a while. */
  needsHelp?: boolean;
};

/** All that decides what the sheet shows. */
export type Facts = {
  st: TogetherState;
  /** What the sheet offers to play. */
  item: BaseItemDto | null;
  /** What plays on this device. */
  playing: BaseItemDto | null;
  /** Of the signed-in account. */
  server: { id: string; name: string } | null;
  /** The account's server can't be reached. */
  offline: boolean;
  env: SheetEnv;
  step: Step;
  go(step: Step): void;
  /** The key of the row that shows more of itself. */
  unfolded: string | null;
  unfold(key: string | null): void;
};
