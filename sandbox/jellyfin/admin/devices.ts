import type { DeviceInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import { isAdministrator } from '../access';
import { dateText } from '../ids';
import type { Token, User } from '../model';
import { answer, done, queryOf, readRecord, refuse } from '../request';
import type { Routes } from '../routes';
import type { Sessions } from '../sessions';
import type { ServerState } from '../state';
import { needed } from './forms';

/** Activity is written down at most so often. */
const GAP = 3 * 60_000;

export const mayUse = (user: User, deviceId: string) =>
  user.policy.EnableAllDevices !== false ||
  isAdministrator(user) ||
  (user.policy.EnabledDevices ?? []).some((id) => id.toLowerCase() === deviceId.toLowerCase());

/** The devices that are signed in, once for each of their users: a device is as good as its token. */
export class Devices {
  #names = new Map<string, { Id: number; DeviceId: string; CustomName?: string }>();
  #active = new WeakMap<Token, number>();

  constructor(readonly state: ServerState) {}

  reset() {
    this.#names.clear();
  }

  touch(token: Token) {
    const now = this.state.now();
    if (now - (this.#active.get(token) ?? token.created) > GAP) this.#active.set(token, now);
  }

  nameOf(deviceId: string) {
    return this.#names.get(deviceId)?.CustomName;
  }

  #dto(token: Token): DeviceInfoDto {
    return {
      Name: token.device,
      CustomName: this.nameOf(token.deviceId),
      Id: token.deviceId,
      LastUserName: this.state.user(token.userId)?.name,
      AppName: token.client,
      AppVersion: token.version,
      LastUserId: token.userId,
      DateLastActivity: dateText(this.#active.get(token) ?? token.created),
      // Whatever the device can do, the defaults stand here.
      Capabilities: {
        PlayableMediaTypes: [],
        SupportedCommands: [],
        SupportsMediaControl: false,
        SupportsPersistentIdentifier: true,
      },
    };
  }

  routes(routes: Routes, sessions: Sessions) {
    const { state } = this;
    const tokens = () => {
      const active = (token: Token) => this.#active.get(token) ?? token.created;
      return [...state.tokens.values()].sort((a, b) => active(b) - active(a));
    };

    routes.get('/Devices', (c) => {
      const id = queryOf(c).id('userId');
      const user = id ? (state.user(id) ?? refuse(404)) : undefined;
      const Items = tokens()
        .filter((token) => !user || mayUse(user, token.deviceId))
        .map((token) => this.#dto(token));
      return answer(c, { Items, TotalRecordCount: Items.length, StartIndex: 0 });
    });
    routes.get('/Devices/Info', (c) => {
      const id = needed(c, 'id');
      const token = tokens().find(({ deviceId }) => deviceId === id) ?? refuse(404, 'problem');
      return answer(c, this.#dto(token));
    });
    routes.get('/Devices/Options', (c) =>
      answer(c, this.#names.get(needed(c, 'id')) ?? refuse(404, 'problem')),
    );
    routes.post('/Devices/Options', async (c) => {
      const DeviceId = needed(c, 'id');
      const { CustomName } = await readRecord<{ CustomName: string }>(c);
      const Id = this.#names.get(DeviceId)?.Id ?? this.#names.size + 1;
      this.#names.set(DeviceId, { Id, DeviceId, CustomName });
      return done(c);
    });
    routes.delete('/Devices', (c) => {
      const id = needed(c, 'id');
      const gone = tokens().filter(({ deviceId }) => deviceId === id);
      if (!gone.length) refuse(404, 'problem');
      for (const { token } of gone) state.tokens.delete(token);
      sessions.endDevice(id);
      return done(c);
    });
  }
}
