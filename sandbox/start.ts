import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { getRequestListener } from '@hono/node-server';
import { createExtension } from './extension/server';
import { createProvider } from './iptv/server';
import { createJellyfin } from './jellyfin/server';
import { createMeadow } from './nearby/meadow';
import { createReleases } from './releases/server';
import type { Size } from './seed/build';

export type SandboxOptions = {
  /** 0, the default, takes a free one. */
  port?: number;
  /**
   * Den, Barn or any other; the name decides the server's id. Some stand for something else: Aerial for an IPTV provider,
   * Timber for extensions, Slipway for new versions of the app, and in the Meadow browsers are devices near each other.
   */
  name?: string;
  size?: Size;
  /** Another text is the same server set up anew: same titles, other ids. */
  installation?: string;
};
export type Sandbox = { url: string; close: () => Promise<void> };

/** Those that are no Jellyfin servers. */
const OTHERS = {
  Aerial: (address: () => string, size: Size) => createProvider(size, address),
  Timber: createExtension,
  Slipway: createReleases,
  Meadow: createMeadow,
};

/** Loopback only. The further hosts stand for other addresses of the same server. */
const HOSTS = ['127.0.0.1', '::1', '127.0.0.2', '127.0.0.3'];

/** Starts one server and tells where it answers. */
export const startSandbox = async ({
  port = 0,
  name = 'Den',
  size = 'small',
  installation = '',
}: SandboxOptions = {}): Promise<Sandbox> => {
  let url = '';
  let taken = port;
  const createOther = Object.hasOwn(OTHERS, name) && OTHERS[name as keyof typeof OTHERS];
  const power = {
    close: () => {
      for (const { server } of doors) {
        server.close();
        server.closeAllConnections();
      }
    },
    open: async () => {
      for (const { server, host } of doors) await listen(server, taken, host);
    },
  };
  const app = createOther
    ? createOther(() => url, size)
    : createJellyfin({ name, size, installation }, () => url, power);
  const answerCall = getRequestListener(app.fetch);
  const doors: { server: Server; host: string }[] = [];
  const close = async () => {
    app.close();
    await Promise.all(
      doors.splice(0).map(({ server }) => {
        const closed = new Promise((resolve) => server.close(resolve));
        server.closeAllConnections();
        return closed;
      }),
    );
  };

  for (const host of HOSTS) {
    const server = createServer(answerCall);
    // Whoever is busy would now and then send a request just as an idle connection closes, and never get an answer.
    server.keepAliveTimeout = 0;
    server.on('upgrade', (request, socket, head) => {
      // One that was turned away may break off before it has read why, which would end the sandbox.
      socket.on('error', () => socket.destroy());
      app.upgrade(request, socket, head);
    });
    const failure = await listen(server, taken, host);
    if (!failure) {
      doors.push({ server, host });
      taken = (server.address() as AddressInfo).port;
    } else if (failure.code === 'EADDRINUSE') {
      await close();
      throw new Error(`port ${taken} is taken`);
    }
    // Not every system has all of these addresses.
  }
  url = `http://localhost:${taken}`;
  return { url, close };
};

const listen = (server: Server, port: number, host: string) =>
  new Promise<NodeJS.ErrnoException | null>((resolve) => {
    server.once('error', resolve);
    server.listen({ port, host }, () => {
      server.off('error', resolve);
      resolve(null);
    });
  });
