import type {
  ClientCapabilitiesDto,
  GeneralCommandType,
  PlaystateCommand,
  SessionInfoDto,
} from '@jellyfin/sdk/lib/generated-client/models';
import { type ApiClient, pathId } from '@/accounts/client';
import { unreadableError } from '@/accounts/errors';
import { type SocketMessage, subscribeSocket } from './socket';

/** A session that did nothing for longer is gone: it isn't listed, and can't be controlled. */
export const ACTIVE_WITHIN_S = 960;
/** They stand in the address, and a second request would replace what a player was told first. */
const MOST_SENT = 150;
const sessionPath = (sessionId: string) => `/Sessions/${pathId(sessionId)}`;

// Controlling another player

export async function getControllableSessions(api: ApiClient, userId: string): Promise<SessionInfoDto[]> {
  const query = { controllableByUserId: userId, activeWithinSeconds: ACTIVE_WITHIN_S };
  const sessions = (await api.get<SessionInfoDto[] | null>('/Sessions', query)) ?? [];
  if (!Array.isArray(sessions)) throw unreadableError();
  return sessions;
}

export const remotePlay = (
  api: ApiClient,
  sessionId: string,
  itemIds: readonly string[],
  startPositionTicks?: number,
): Promise<void> =>
  api.change('post', `${sessionPath(sessionId)}/Playing`, {
    playCommand: 'PlayNow',
    itemIds: itemIds.slice(0, MOST_SENT),
    startPositionTicks,
  });

export const remotePlaystate = (
  api: ApiClient,
  sessionId: string,
  command: PlaystateCommand,
  seekPositionTicks?: number,
): Promise<void> =>
  api.change('post', `${sessionPath(sessionId)}/Playing/${pathId(command)}`, { seekPositionTicks });

/** Players read arguments as text. */
const command = (
  api: ApiClient,
  sessionId: string,
  Name: GeneralCommandType,
  argument: string,
  value: number,
): Promise<void> =>
  api.change('post', `${sessionPath(sessionId)}/Command`, undefined, {
    Name,
    Arguments: { [argument]: String(Math.round(value)) },
  });

export const remoteSetVolume = (api: ApiClient, sessionId: string, volume: number): Promise<void> =>
  command(api, sessionId, 'SetVolume', 'Volume', volume);

/** By the number of its stream in the file; -1 for no subtitles. */
export const remoteSetTrack = (
  api: ApiClient,
  sessionId: string,
  type: 'Audio' | 'Subtitle',
  index: number,
): Promise<void> => command(api, sessionId, `Set${type}StreamIndex`, 'Index', index);

export const remoteToggleMute = (api: ApiClient, sessionId: string): Promise<void> =>
  api.change('post', `${sessionPath(sessionId)}/Command/ToggleMute`);

// Being controlled

export type Capabilities = Pick<
  ClientCapabilitiesDto,
  'PlayableMediaTypes' | 'SupportedCommands' | 'SupportsMediaControl' | 'SupportsPersistentIdentifier'
>;

export const postCapabilities = (api: ApiClient, capabilities: Capabilities): Promise<void> =>
  api.change('post', '/Sessions/Capabilities/Full', undefined, capabilities);

/** What others tell this device, unread. */
export const subscribeRemoteCommands = (
  api: ApiClient,
  listener: (message: SocketMessage) => void,
): (() => void) => subscribeSocket(api, ['Play', 'Playstate', 'GeneralCommand'], listener);
