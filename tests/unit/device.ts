import { WebSocket } from 'ws';

type Message = { MessageType: string; Data: Record<string, unknown> };

/** The app's own socket, as on Android, where the close event tells why a connection failed. */
export function deviceSocket(address: string): WebSocket {
  const socket = new WebSocket(address);
  let reason = '';
  socket.on('error', ({ message }) => {
    reason = message;
  });
  return Object.defineProperty(socket, 'onclose', {
    set: (listener) => socket.on('close', () => listener({ reason })),
  });
}

/** A message in a few words: "Pause", "Waiting Buffer", "PlayQueue NextItem", "UserLeft". */
const brief = ({ MessageType, Data }: Message): string => {
  if (MessageType !== 'SyncPlayGroupUpdate') return String(Data.Command ?? MessageType);
  const { State, Reason } = Data.Data as Record<string, string>;
  if (Data.Type === 'StateUpdate') return `${State} ${Reason}`;
  return Data.Type === 'PlayQueue' ? `PlayQueue ${Reason}` : String(Data.Type);
};

/** Somebody who is signed in to a server of the sandbox on a device of his own, with an open socket. */
export const openDevice = async (url: string, name: string, password = name) => {
  const device = `Client="Test", Device="Sofa", DeviceId="${name}", Version="1"`;
  let token = '';
  const call = async (method: string, path: string, body?: object) => {
    const answer = await fetch(url + path, {
      method,
      headers: {
        Authorization: `MediaBrowser ${device}, Token="${token}"`,
        ...(body && { 'Content-Type': 'application/json' }),
      },
      body: body && JSON.stringify(body),
    });
    const text = await answer.text();
    return { status: answer.status, json: /^[{[]/.test(text) ? JSON.parse(text) : undefined };
  };
  const signedIn = await call('POST', '/Users/AuthenticateByName', { Username: name, Pw: password });
  token = signedIn.json.AccessToken;

  let socket: WebSocket;
  const messages: Message[] = [];
  let answered = () => {};
  const open = () =>
    new Promise<void>((done) => {
      socket = new WebSocket(`${url.replace('http', 'ws')}/socket?ApiKey=${token}`);
      socket.on('message', (data) => {
        const message = JSON.parse(data.toString());
        if (message.MessageType === 'ForceKeepAlive') done();
        else if (message.MessageType === 'KeepAlive') answered();
        else messages.push(message);
      });
    });
  await open();

  /** What came since the last look. Messages keep their order, so once the server has answered all are here. */
  const heard = async (): Promise<Message[]> => {
    await new Promise<void>((done) => {
      answered = done;
      socket.send('{"MessageType":"KeepAlive"}');
    });
    return messages.splice(0);
  };
  return {
    get: (path: string) => call('GET', path),
    post: (path: string, body?: object) => call('POST', path, body),
    delete: (path: string) => call('DELETE', path),
    heard,
    told: async () => (await heard()).map(brief).join(', '),
    open,
    close: () => new Promise((done) => socket.on('close', done).close()),
  };
};
export type Device = Awaited<ReturnType<typeof openDevice>>;
