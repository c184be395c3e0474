import { startSandbox } from '../../sandbox/start';
import type { Fault, LoggedRequest } from '../../sandbox/workbench';

/** A server of extensions, on a port of its own. */
export async function startTimber() {
  const { url, close } = await startSandbox({ name: 'Timber' });
  const post = (path: string, body: object) =>
    fetch(`${url}/sandbox/${path}`, { method: 'POST', body: JSON.stringify(body) });
  return {
    url,
    close,
    /** What was asked so far, with headers and body. */
    async requests(path = /./): Promise<LoggedRequest[]> {
      const log: LoggedRequest[] = await (await fetch(`${url}/sandbox/requests`)).json();
      return log.filter((request) => path.test(request.path));
    },
    /** These members of the manifest are others from now on. */
    update: (id: 'driftwood' | 'noticeboard', members: object) => post(`manifest/${id}`, members),
    fail: (fault: Fault) => post('faults', fault),
    /** The extension's clock goes on, and with it its tasks. */
    later: (advanceMs: number) => post('clock', { advanceMs }),
    reset: () => post('reset', {}),
  };
}
