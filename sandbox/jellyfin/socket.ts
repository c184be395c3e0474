import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { SessionMessageType } from '@jellyfin/sdk/lib/generated-client/models/session-message-type';
import { type WebSocket, WebSocketServer } from 'ws';
import { accountOf, identify } from './authorization';
import type { Sessions } from './sessions';
import type { ServerState } from './state';

const KEEP_ALIVE = 60;

/** Null for what can't be read. A message without a type, or with its members in other letters, asks for nothing. */
const readMessage = (text: string): { type?: SessionMessageType; data?: string } | null => {
  let message: { MessageType?: string; Data?: string } | null;
  try {
    message = JSON.parse(text);
  } catch {
    return null;
  }
  if (typeof message !== 'object' || !message || Array.isArray(message)) return null;
  const name = message.MessageType?.toLowerCase();
  const type = Object.values(SessionMessageType).find((one) => one.toLowerCase() === name);
  return type || name === undefined ? { type, data: message.Data?.toString() } : null;
};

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
    state.admin.listen(socket, account.user);
    sessions.send(session, 'ForceKeepAlive', KEEP_ALIVE);

    let feed: NodeJS.Timeout | undefined;
    socket.on('close', () => clearInterval(feed));
    socket.on('message', (data) => {
      const text = data.toString();
      if (!text) return socket.close(1000);
      const message = readMessage(text);
      // What it can't read ends the connection.
      if (!message) return socket.close(1000, 'System Shutdown');
      if (message.type === 'KeepAlive') sessions.send(session, 'KeepAlive');
      if (message.type === 'SessionsStop') clearInterval(feed);
      if (message.type === 'SessionsStart') {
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
          Math.max(250, Number(message.data?.split(',')[1]) || 1500),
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
