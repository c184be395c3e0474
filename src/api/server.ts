import type {
  AuthenticationResult,
  PublicSystemInfo,
  QuickConnectResult,
  UserDto,
} from '@jellyfin/sdk/lib/generated-client/models';
import axios, { isCancel } from 'axios';
import { serverUrlCandidates } from '@/accounts/addresses';
import type { ApiClient } from '@/accounts/client';
import { readPublicInfo } from '@/accounts/publicInfo';

// Finding a server

const LOOKUP_TIMEOUT_MS = 8000;
const NO_JELLYFIN = 'This address does not look like a Jellyfin server.';
const STARTING = 'The server is still starting. Try again in a minute.';
const NOT_SET_UP = 'This server is not set up yet. Open its address in a browser and finish the setup first.';

export type FoundServer = { url: string; info: PublicSystemInfo };

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';

/** What to tell the user of an address that refused to say who it is. */
function refusalOf(failure: unknown): unknown {
  const { status, data } = (axios.isAxiosError(failure) && failure.response) || {};
  if (status === 503 && /server is (loading|starting)/i.test(String(data))) return new Error(STARTING);
  return status !== undefined && status < 500 ? new Error(NO_JELLYFIN) : failure;
}

async function lookUp(address: string, signal?: AbortSignal): Promise<FoundServer> {
  const options = { timeout: LOOKUP_TIMEOUT_MS, signal };
  const { url, info } = await readPublicInfo(address, options).catch((failure) => {
    throw refusalOf(failure);
  });
  if (info?.StartupWizardCompleted === false) throw new Error(NOT_SET_UP);
  if (isText(info?.Id) && isText(info.Version))
    return { url, info: { ...info, ServerName: isText(info.ServerName) ? info.ServerName : undefined } };
  throw new Error(info?.id && info.version ? STARTING : NO_JELLYFIN);
}

/** Looks for a Jellyfin server at a typed address: of one without a scheme, by https first. */
export async function findServer(address: string, signal?: AbortSignal): Promise<FoundServer> {
  const candidates = serverUrlCandidates(address);
  if (!candidates.length) throw new Error('Enter a server address, for example https://jellyfin.example.com');
  let failure: unknown;
  for (const url of candidates) {
    try {
      return await lookUp(url, signal);
    } catch (error) {
      if (isCancel(error)) throw error;
      failure = error;
    }
  }
  throw failure;
}

// Signing in, with a client that has no token yet

export const authenticateByName = (
  api: ApiClient,
  userName: string,
  password: string,
): Promise<AuthenticationResult> =>
  api.post('/Users/AuthenticateByName', { Username: userName, Pw: password });

export const isQuickConnectEnabled = async (api: ApiClient): Promise<boolean> =>
  (await api.get('/QuickConnect/Enabled')) === true;

export const initiateQuickConnect = (api: ApiClient): Promise<QuickConnectResult> =>
  api.post('/QuickConnect/Initiate');

/** `Authenticated` turns true once another device approved the code. */
export const quickConnectState = (api: ApiClient, secret: string): Promise<QuickConnectResult> =>
  api.get('/QuickConnect/Connect', { secret });

export const authenticateWithQuickConnect = (api: ApiClient, secret: string): Promise<AuthenticationResult> =>
  api.post('/Users/AuthenticateWithQuickConnect', { Secret: secret });

// Signed in

/** Approves the code that another device shows. */
export const authorizeQuickConnect = async (api: ApiClient, code: string, userId: string): Promise<boolean> =>
  (await api.post('/QuickConnect/Authorize', undefined, { code, userId })) === true;

export const logout = async (api: ApiClient): Promise<void> => {
  await api.post('/Sessions/Logout');
};

export const getCurrentUser = (api: ApiClient): Promise<UserDto> => api.get('/Users/Me');

export const isAdministrator = async (api: ApiClient): Promise<boolean> =>
  (await getCurrentUser(api)).Policy?.IsAdministrator === true;

export type ServerUser = { id: string; name: string };

export async function getUsers(api: ApiClient): Promise<ServerUser[]> {
  const users = await api.get<UserDto[]>('/Users');
  return users.flatMap(({ Id, Name }) => (Id ? { id: Id, name: Name || 'User' } : []));
}
