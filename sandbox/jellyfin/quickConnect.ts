import { randomInt } from 'node:crypto';
import type { AuthenticationResult, QuickConnectResult } from '@jellyfin/sdk/lib/generated-client/models';
import { completeClient, signIn } from './accounts';
import { userOf } from './authorization';
import { dateText, randomId } from './ids';
import type { Client } from './model';
import { answer, queryOf, readBody, refuse } from './request';
import type { Routes } from './routes';
import type { Sessions } from './sessions';
import type { ServerState } from './state';

const LIFE = 10 * 60_000;
type Request = { secret: string; code: string; client: Client; at: number; approved?: AuthenticationResult };

/** Sign-in by a code that another device approves. */
export class QuickConnect {
  #requests = new Map<string, Request>();

  constructor(
    readonly state: ServerState,
    readonly sessions: Sessions,
  ) {}

  reset() {
    this.#requests.clear();
  }

  #mustBeOn() {
    if (!this.state.quickConnect) refuse(401, { json: 'Quick connect is disabled' });
  }

  #find(test: (request: Request) => boolean): Request {
    this.#mustBeOn();
    for (const request of this.#requests.values())
      if (test(request) && this.state.now() - request.at < LIFE) return request;
    return refuse(404);
  }

  #dto = (request: Request): QuickConnectResult => ({
    Authenticated: request.approved !== undefined,
    Secret: request.secret,
    Code: request.code,
    DeviceId: request.client.deviceId,
    DeviceName: request.client.device,
    AppName: request.client.client,
    AppVersion: request.client.version,
    DateAdded: dateText(request.at),
  });

  publicRoutes(routes: Routes) {
    routes.get('/QuickConnect/Enabled', (c) => answer(c, this.state.quickConnect));
    routes.post('/QuickConnect/Initiate', (c) => {
      const client = completeClient(c);
      this.#mustBeOn();
      const secret = (randomId() + randomId()).toUpperCase();
      const request = { secret, code: String(randomInt(100_000, 1_000_000)), client, at: this.state.now() };
      this.#requests.set(secret, request);
      return answer(c, this.#dto(request));
    });
    routes.get('/QuickConnect/Connect', (c) => {
      const secret = queryOf(c).text('secret');
      return answer(c, this.#dto(this.#find((request) => request.secret === secret)));
    });
    routes.post('/Users/AuthenticateWithQuickConnect', async (c) => {
      const { Secret } = await readBody<{ Secret: string }>(c, ['Secret']);
      // The same secret always answers with the same token.
      return answer(c, this.#find((request) => request.secret === Secret).approved ?? refuse(404));
    });
  }

  routes(routes: Routes) {
    routes.post('/QuickConnect/Authorize', (c) => {
      this.#mustBeOn();
      const query = queryOf(c);
      const user = userOf(this.state, c, query.id('userId'));
      const request = this.#find((one) => one.code === query.text('code'));
      if (request.approved) refuse(500);
      // The waiting device is signed in from this moment on.
      request.approved = signIn(this.state, this.sessions, user, request.client);
      this.state.admin.activity.signedIn(user, true);
      request.at = this.state.now();
      return answer(c, true);
    });
  }
}
