import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { HotspotInfo } from './records';

// Who runs the sessions stands above, beside the players, and comes in from there.

/** Groups of the server. What becomes of a call shows in the store, and failures in toasts. */
export type SyncPlay = {
  /** Fetches the server's groups into the store. */
  refreshGroups(): Promise<void>;
  /** Makes a group, and plays the item there. */
  create(item: BaseItemDto | null): Promise<void>;
  /** Makes a group, and plays the music there that plays here. */
  createForAudio(): Promise<void>;
  join(groupId: string): Promise<void>;
  leave(): Promise<void>;
  playInGroup(item: BaseItemDto): Promise<void>;
  next(): Promise<void>;
  previous(): Promise<void>;
};

/** Rooms that a device hosts for others near it. */
export type Nearby = {
  /** `ble`: over Bluetooth as well, which is so unless told otherwise. */
  browse(options?: { ble: boolean }): Promise<void>;
  /** Only where nothing more than browsing goes on. */
  stopBrowsing(): Promise<void>;
  join(peerId: string): Promise<void>;
  /** False when the text is no code and no link. */
  joinWithCode(text: string): Promise<boolean>;
  rejoin(): Promise<void>;
  dismissRejoin(): Promise<void>;
  /** `adopt`: with what plays now. False when no room came of it. */
  openRoom(options: { adopt: boolean }): Promise<boolean>;
  /** Ends the room that is hosted here, or leaves the one that was joined. One stop runs at a time. */
  stopAll(): Promise<void>;

  respond(inviteId: string, accept: boolean): Promise<void>;
  setLocked(locked: boolean): Promise<void>;
  setFindable(findable: 'anyone' | 'code'): Promise<void>;
  setOnlyHostControls(on: boolean): Promise<void>;
  removeMember(memberId: string, block?: boolean): Promise<void>;
  /** The member whose device is heard; null for every device. */
  setSpeaker(choice: string | null): Promise<void>;

  /** Null where none can be made. Rejects with what to tell the user. */
  makeHotspot(): Promise<HotspotInfo | null>;
  stopHotspot(): Promise<void>;
  allowBluetooth(): Promise<void>;
  openSettings(): Promise<void>;
};

type Controllers = { syncPlay: SyncPlay; nearby: Nearby };
const loaders: { [Name in keyof Controllers]?: () => Promise<Controllers[Name]> } = {};

/** `load`: fetches the controller with its first call. */
export function installTogether<Name extends keyof Controllers>(
  name: Name,
  load: () => Promise<Controllers[Name]>,
): void {
  Object.assign(loaders, { [name]: load });
}

type Call = (...sent: unknown[]) => Promise<unknown>;

/** Each call waits until the controller is there. Without one, nothing happens. */
const onDemand = <Name extends keyof Controllers>(name: Name): Controllers[Name] =>
  new Proxy({} as Controllers[Name], {
    get(_, method: string): Call | undefined {
      // Whoever awaits the accessor itself would take it for a promise.
      if (method === 'then') return undefined;
      return async (...sent) => {
        const controller = (await loaders[name]?.()) as Record<string, Call> | undefined;
        return controller?.[method]?.(...sent);
      };
    },
  });

const syncPlayOnDemand = onDemand('syncPlay');
const nearbyOnDemand = onDemand('nearby');
export const syncPlay = (): SyncPlay => syncPlayOnDemand;
export const nearby = (): Nearby => nearbyOnDemand;
