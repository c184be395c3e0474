import type {
  ClientCapabilitiesDto,
  GeneralCommandType,
  PlaystateCommand,
  SessionInfoDto,
} from '@jellyfin/sdk/lib/generated-client/models';
import { type ApiClient, pathId } from '@/accounts/client';
import { type SocketMessage, subscribeSocket } from './socket';

/** A session that was active within this time can still be controlled. */
const ACTIVE_WITHIN_S = 960;
/** They stand in the address, and a second request would replace what a player was told first. */
const MOST_SENT = 150;
const sessionPath = (sessionId: string) => `/Sessions/${pathId(sessionId)}`;

// Controlling another player

export const getControllableSessions = async (api: ApiClient, userId: string): Promise<SessionInfoDto[]> =>
  (await api.get<SessionInfoDto[] | null>('/Sessions', {
    controllableByUserId: userId,
    activeWithinSeconds: ACTIVE_WITHIN_S,
  })) ?? [];

export async function remotePlay(
  api: ApiClient,
  sessionId: string,
  itemIds: readonly string[],
  startPositionTicks?: number,
): Promise<void> {
  const query = { playCommand: 'PlayNow', itemIds: itemIds.slice(0, MOST_SENT), startPositionTicks };
  await api.post(`${sessionPath(sessionId)}/Playing`, undefined, query);
}

export async function remotePlaystate(
  api: ApiClient,
  sessionId: string,
  command: PlaystateCommand,
  seekPositionTicks?: number,
): Promise<void> {
  await api.post(`${sessionPath(sessionId)}/Playing/${pathId(command)}`, undefined, { seekPositionTicks });
}

/** Players read arguments as text. */
async function command(
  api: ApiClient,
  sessionId: string,
  Name: GeneralCommandType,
  argument: string,
  value: number,
): Promise<void> {
  const Arguments = { [argument]: String(Math.round(value)) };
  await api.post(`${sessionPath(sessionId)}/Command`, { Name, Arguments });
}

export const remoteSetVolume = (api: ApiClient, sessionId: string, volume: number): Promise<void> =>
  command(api, sessionId, 'SetVolume', 'Volume', volume);

/** By the number of its stream in the file; -1 for no subtitles. */
export const remoteSetTrack = (
  api: ApiClient,
  sessionId: string,
  type: 'Audio' | 'Subtitle',
  index: number,
): Promise<void> => command(api, sessionId, `Set${type}StreamIndex`, 'Index', index);

export async function remoteToggleMute(api: ApiClient, sessionId: string): Promise<void> {
  await api.post(`${sessionPath(sessionId)}/Command/ToggleMute`);
}

// Being controlled

export type Capabilities = Pick<
  ClientCapabilitiesDto,
  'PlayableMediaTypes' | 'SupportedCommands' | 'SupportsMediaControl' | 'SupportsPersistentIdentifier'
>;

export async function postCapabilities(api: ApiClient, capabilities: Capabilities): Promise<void> {
  const { PlayableMediaTypes, SupportedCommands, SupportsMediaControl, SupportsPersistentIdentifier } =
    capabilities;
  await api.post('/Sessions/Capabilities/Full', {
    PlayableMediaTypes,
    SupportedCommands,
    SupportsMediaControl,
    SupportsPersistentIdentifier,
  });
}

/** What others tell this device, unread. */
export const subscribeRemoteCommands = (
  api: ApiClient,
  listener: (message: SocketMessage) => void,
): (() => void) => subscribeSocket(api, ['Play', 'Playstate', 'GeneralCommand'], listener);
