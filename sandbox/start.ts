import type { AddressInfo } from 'node:net';
import { serve } from '@hono/node-server';
import { firstServer } from './first';

export type SandboxOptions = { port?: number; name?: string; size?: 'small' | 'large' };
export type Sandbox = { url: string; close: () => Promise<void> };

/** Starts one server on loopback; port 0 (the default) takes a free one. */
export const startSandbox = ({ port = 0, name = 'Den' }: SandboxOptions = {}): Promise<Sandbox> =>
  new Promise((resolve, reject) => {
    const app = firstServer(name);
    const server = serve({ fetch: app.fetch, port, hostname: '127.0.0.1' }, (info: AddressInfo) =>
      resolve({
        url: `http://localhost:${info.port}`,
        close: () => new Promise((done) => server.close(() => done())),
      }),
    );
    server.on('error', reject);
  });
