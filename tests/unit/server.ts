import axios from 'axios';
import { type ApiClient, getApi } from '@/accounts/client';
import { keyOf } from '@/accounts/keys';
import type { Session, SignedIn } from '@/accounts/session';
import { authenticateByName } from '@/api/server';
import { type SandboxOptions, startSandbox } from '../../sandbox/start';
import type { Fault, LoggedRequest } from '../../sandbox/workbench';

const http = axios.getAdapter('http');
/** The simulated browser's requests know no time limit. Node's name a lost connection in their own way. */
const request: typeof http = (config) =>
  http(config).catch((failure) => {
    if (/^ECONN(REFUSED|RESET)$/.test(failure.code)) failure.code = 'ERR_NETWORK';
    throw failure;
  });

export type Account = Session & SignedIn & { api: ApiClient };

/** A Jellyfin server of the sandbox, on a port of its own. */
export async function startServer(options?: SandboxOptions) {
  const { url, close } = await startSandbox(options);
  axios.defaults.adapter = request;
  const info = (await axios.get(`${url}/System/Info/Public`)).data;

  return {
    url,
    close,
    id: info.Id as string,
    /** Signs in to the server only; the app's own session stays as it is. */
    async account(name: string, password = name): Promise<Account> {
      const { AccessToken, User } = await authenticateByName(getApi(url, null), name, password);
      const token = AccessToken ?? '';
      return {
        serverUrl: url,
        serverId: info.Id,
        serverName: info.ServerName,
        serverVersion: info.Version,
        userId: User?.Id ?? '',
        userName: name,
        userImageTag: null,
        token,
        key: keyOf(token),
        api: getApi(url, keyOf(token)),
      };
    },
    /** What was asked so far, or since the last call of `forget`. */
    async requests(path = /./): Promise<LoggedRequest[]> {
      const { data } = await axios.get<LoggedRequest[]>(`${url}/sandbox/requests`);
      return data.filter((request) => path.test(request.path));
    },
    forget: () => axios.delete(`${url}/sandbox/requests`),
    fail: (fault: Fault) => axios.post(`${url}/sandbox/faults`, fault),
    heal: () => axios.delete(`${url}/sandbox/faults`),
    reset: () => axios.post(`${url}/sandbox/reset`),
  };
}
