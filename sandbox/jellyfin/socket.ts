import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { accountOf, identify } from './authorization';
import type { Sessions } from './sessions';
import type { ServerState } from './state';

const KEEP_ALIVE = 60;

/** The server's socket: any path, a good token, and messages both ways. */
export const createSocket = (state: ServerState, sessions: Sessions) => {
  const server = new WebSocketServer({ noServer: true });

  const open = (socket: WebSocket, request: IncomingMessage) => {
    const url = new URL(request.url ?? '/', 'http://localhost');
    const header = (name: string) => {
      const value = request.headers[name.toLowerCase()];
      return Array.isArray(value) ? value[0] : value;
    };
    const { client, token } = identify(header, url.href);
    const account = accountOf(state, token);
    if (!account) return socket.terminate();
    const known = account.token;
    const session = sessions.renew(
      {
        client: client.client ?? known.client,
        device: client.device ?? known.device,
        deviceId: client.deviceId ?? known.deviceId,
        version: client.version ?? known.version,
      },
      account.user.id,
    );
    sessions.attach(session, socket);
    sessions.send(session, 'ForceKeepAlive', KEEP_ALIVE);

    let feed: NodeJS.Timeout | undefined;
    socket.on('close', () => clearInterval(feed));
    socket.on('message', (data) => {
      const text = data.toString();
      if (!text) return socket.close();
      let message: { MessageType?: string; Data?: string };
      try {
        message = JSON.parse(text);
      } catch {
        return;
      }
      if (message.MessageType === 'KeepAlive') sessions.send(session, 'KeepAlive');
      if (message.MessageType === 'SessionsStop') clearInterval(feed);
      if (message.MessageType === 'SessionsStart') {
        clearInterval(feed);
        let last = '';
        feed = setInterval(
          () => {
            const list = sessions
              .list()
              .filter((one) => account.user.policy.IsAdministrator || one.userId === account.user.id)
              .map((one) => sessions.dto(one, account.user));
            const now = JSON.stringify(list);
            if (last && now !== last) sessions.send(session, 'Sessions', list);
            last = now;
          },
          Math.max(250, Number(message.Data?.split(',')[1]) || 1500),
        );
        feed.unref();
      }
    });
  };

  return {
    upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): number {
      const url = new URL(request.url ?? '/', 'http://localhost');
      const { token } = identify(
        (name) => request.headers[name.toLowerCase()] as string | undefined,
        url.href,
      );
      if (!accountOf(state, token)) {
        socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\nContent-Length: 0\r\n\r\n');
        return 403;
      }
      server.handleUpgrade(request, socket, head, (accepted) => open(accepted, request));
      return 101;
    },
    close: () => server.close(),
  };
};
