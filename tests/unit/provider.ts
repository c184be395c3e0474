import type { IptvProviderForm } from '@/iptv/form';
import { startSandbox } from '../../sandbox/start';
import type { Fault, LoggedRequest } from '../../sandbox/workbench';

/** The IPTV provider of the sandbox, on a port of its own. */
export async function startProvider() {
  const { url, close } = await startSandbox({ name: 'Aerial' });
  const bench = (path: string, method = 'GET', body?: object) =>
    fetch(`${url}/sandbox/${path}`, {
      method,
      body: body && JSON.stringify(body),
      headers: { 'Content-Type': 'application/json' },
    });
  return {
    url,
    close,
    /** The addresses asked for so far: paths, and what was asked of the player API. */
    async requests(): Promise<string[]> {
      const log: LoggedRequest[] = await (await bench('requests')).json();
      return log.map(({ path, query }) => String(query.action ?? path));
    },
    fail: (fault: Fault) => bench('faults', 'POST', fault),
    heal: () => bench('faults', 'DELETE'),
    reset: () => bench('reset', 'POST'),
    login: (username = 'aerial'): IptvProviderForm => ({
      kind: 'xtream',
      name: '',
      server: `${url}/player_api.php`,
      username,
      password: username,
      userAgent: null,
    }),
    playlist: (path = '/tv.m3u'): IptvProviderForm => ({
      kind: 'm3u',
      name: ' xtream ',
      playlistUrl: url + path,
      guideUrl: null,
      userAgent: 'Box/2',
    }),
  };
}
