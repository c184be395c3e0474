import type { Context, MiddlewareHandler } from 'hono';
import { isAdministrator } from './access';
import type { Client, Token, User } from './model';
import { type Call, type Env, Query, refuse } from './request';
import type { ServerState } from './state';

const decode = (text: string) => {
  const spaced = text.replace(/\+/g, ' ');
  try {
    return decodeURIComponent(spaced);
  } catch {
    return spaced;
  }
};

/** `MediaBrowser Client="…", Device="…"`: member names are exact, a repeated one counts with its last value. */
const readHeader = (value: string | undefined): Map<string, string> => {
  const members = new Map<string, string>();
  const rest = /^(?:MediaBrowser|Emby)\s+(.*)$/is.exec(value ?? '')?.[1] ?? '';
  for (const [, name, quoted, bare] of rest.matchAll(/\s*([^=,]+)=(?:"([^"]*)"|([^,]*))/g))
    if (name) members.set(name.trim(), decode(quoted ?? bare ?? ''));
  return members;
};

export type Identity = { client: Partial<Client>; token?: string };

export const identify = (header: (name: string) => string | undefined, url: string): Identity => {
  const members = readHeader(header('Authorization') || header('X-Emby-Authorization'));
  const query = new Query(url);
  return {
    client: {
      client: members.get('Client') || undefined,
      device: members.get('Device') || undefined,
      deviceId: members.get('DeviceId') || undefined,
      version: members.get('Version') || undefined,
    },
    token:
      members.get('Token') ||
      header('X-Emby-Token') ||
      header('X-MediaBrowser-Token') ||
      query.text('ApiKey') ||
      query.text('api_key'),
  };
};

export const identifyCall = (c: Context) => identify((name) => c.req.header(name), c.req.url);

/** The account behind a token; a disabled one has none. */
export const accountOf = (
  state: ServerState,
  token: string | undefined,
): { token: Token; user: User } | null => {
  const known = token ? state.tokens.get(token) : undefined;
  const user = state.user(known?.userId);
  return known && user && !user.policy.IsDisabled ? { token: known, user } : null;
};

/** Stands for an address on the internet; all others are at home. */
export const isAway = (c: Context) => new URL(c.req.url).hostname === '127.0.0.3';

/** Answered at any hour: one's own record, and what the server says of itself. */
const ALWAYS_OPEN = /^\/(users\/[0-9a-f-]{32,36}$|system\/info|localization\/)/;

/** Guards every route that is registered after it. */
export const signedIn =
  (state: ServerState): MiddlewareHandler<Env> =>
  async (c, next) => {
    const { client, token } = identifyCall(c);
    const account = accountOf(state, token) ?? refuse(401, 'empty');
    const { token: known, user } = account;
    if (client.device) known.device = client.device;
    if (client.version) known.version = client.version;
    if (isAway(c) && !user.policy.EnableRemoteAccess) refuse(403, 'empty');
    if (outsideHours(state, user) && !isAdministrator(user) && !ALWAYS_OPEN.test(c.req.path))
      refuse(403, 'empty');
    state.admin.devices.touch(known);
    user.lastActivity = state.now();
    c.set('caller', {
      user,
      token: known,
      client: {
        client: client.client ?? known.client,
        device: known.device,
        deviceId: client.deviceId ?? known.deviceId,
        version: known.version,
      },
    });
    await next();
  };

const DAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];

/** Whether the user's access hours are over. */
export const outsideHours = (state: ServerState, user: User): boolean => {
  const schedules = user.policy.AccessSchedules ?? [];
  if (!schedules.length) return false;
  const now = new Date(state.now());
  const hour = now.getHours() + now.getMinutes() / 60;
  const day = DAYS[now.getDay()] ?? '';
  const weekend = now.getDay() % 6 === 0;
  return !schedules.some(
    ({ DayOfWeek: on, StartHour: from = 0, EndHour: to = 24 }) =>
      (on === day || on === 'Everyday' || on === (weekend ? 'Weekend' : 'Weekday')) &&
      hour >= from &&
      hour <= to,
  );
};

export const administrator = (c: Call): User => {
  const { user } = c.get('caller');
  return isAdministrator(user) ? user : refuse(403, 'empty');
};

/** The user that a call is for: the caller, or another one when an administrator asks. */
export const userOf = (state: ServerState, c: Call, id: string | undefined): User => {
  const { user } = c.get('caller');
  if (!id || id === user.id) return user;
  if (!isAdministrator(user)) refuse(403);
  return state.user(id) ?? refuse(404);
};
