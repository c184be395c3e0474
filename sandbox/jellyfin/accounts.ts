import type { AuthenticationResult, UserDto } from '@jellyfin/sdk/lib/generated-client/models';
import { defaultConfiguration, defaultPolicy } from '../seed/accounts';
import { isAdministrator } from './access';
import { mayUse } from './admin/devices';
import { missing } from './admin/forms';
import { policyRoutes } from './admin/policies';
import { administrator, identifyCall, isAway, outsideHours } from './authorization';
import { dateText, md5, randomId } from './ids';
import type { Client, Token, User } from './model';
import { answer, type Call, done, pathId, queryOf, readBody, refuse } from './request';
import type { Routes } from './routes';
import type { Sessions } from './sessions';
import type { ServerState } from './state';

const userDto = (state: ServerState, user: User): UserDto => ({
  Name: user.name,
  ServerId: state.id,
  Id: user.id,
  PrimaryImageTag: user.image?.tag,
  HasPassword: user.password !== '',
  HasConfiguredPassword: user.password !== '',
  HasConfiguredEasyPassword: false,
  EnableAutoLogin: false,
  LastLoginDate: user.lastLogin === undefined ? undefined : dateText(user.lastLogin),
  LastActivityDate: user.lastActivity === undefined ? undefined : dateText(user.lastActivity),
  Configuration: user.configuration,
  // This member always reads false, so sending a read policy back takes the right away.
  Policy: { ...user.policy, EnableLyricManagement: false },
});

/** The four things that a device must say of itself to sign in. */
export const completeClient = (c: Call): Client => {
  const { client, device, deviceId, version } = identifyCall(c).client;
  return client && device && deviceId && version ? { client, device, deviceId, version } : refuse(400);
};

/** Gives a device a token. Its earlier one for this user is void from here on. */
export const signIn = (
  state: ServerState,
  sessions: Sessions,
  user: User,
  client: Client,
): AuthenticationResult => {
  for (const [old, token] of state.tokens)
    if (token.userId === user.id && token.deviceId === client.deviceId) {
      state.tokens.delete(old);
      for (const session of sessions.list())
        if (session.userId === user.id && session.client.deviceId === client.deviceId) sessions.end(session);
    }
  const token: Token = { ...client, token: randomId(), userId: user.id, created: state.now() };
  state.tokens.set(token.token, token);
  user.lastActivity = state.now();
  const session = sessions.renew(client, user.id);
  return {
    User: userDto(state, user),
    SessionInfo: sessions.dto(session, user),
    AccessToken: token.token,
    ServerId: state.id,
  };
};

const revoke = (state: ServerState, sessions: Sessions, user: User, except?: string) => {
  for (const [text, token] of state.tokens)
    if (token.userId === user.id && text !== except) state.tokens.delete(text);
  sessions.endUser(user.id, except && state.tokens.get(except)?.deviceId);
};

export const publicAccountRoutes = (routes: Routes, state: ServerState, sessions: Sessions) => {
  routes.post('/Users/AuthenticateByName', async (c) => {
    const client = completeClient(c);
    const { Username, Pw } = await readBody<{ Username: string; Pw: string }>(c, ['Username', 'Pw']);
    if (!Username?.trim()) return refuse(400);
    const user = state.users.find((one) => one.name.toLowerCase() === Username.toLowerCase()) ?? refuse(401);
    // A disabled account answers before its password is looked at.
    if (user.policy.IsDisabled) refuse(403);
    if (user.password !== (Pw ?? '')) {
      state.admin.activity.refused(user, true);
      refuse(401);
    }
    if (outsideHours(state, user) || (isAway(c) && !user.policy.EnableRemoteAccess)) refuse(403);
    if (!mayUse(user, client.deviceId)) refuse(403);
    const allowed = user.policy.MaxActiveSessions ?? 0;
    if (allowed > 0 && sessions.list().filter((session) => session.userId === user.id).length >= allowed)
      refuse(403);
    user.policy.InvalidLoginAttemptCount = 0;
    const result = signIn(state, sessions, user, client);
    state.admin.activity.signedIn(user);
    return answer(c, result);
  });

  routes.get('/UserImage', (c) => {
    const image = state.user(queryOf(c).id('userId'))?.image;
    if (!image) return refuse(404, 'problem');
    return c.body(new Uint8Array(image.data), 200, { 'Content-Type': image.type, 'Cache-Control': 'public' });
  });
};

export const accountRoutes = (routes: Routes, state: ServerState, sessions: Sessions) => {
  const passwordChanged = ({ id: by, name }: User) =>
    state.admin.activity.add('UserPasswordChanged', `Password has been changed for user ${name}`, { by });
  /** The account that a call is to change: the caller's own, if he may, or any for an administrator. */
  const editable = (c: Call, id: string | undefined, refusal: string): User => {
    const { user: caller } = c.get('caller');
    const user = id ? (state.user(id) ?? refuse(404, 'problem')) : caller;
    const may = isAdministrator(caller) || (user === caller && user.policy.EnableUserPreferenceAccess);
    return may ? user : refuse(403, { json: refusal });
  };

  routes.get('/Users', (c) => {
    const query = queryOf(c);
    const hidden = query.flag('isHidden');
    const disabled = query.flag('isDisabled');
    const users = state.users
      .filter((user) => hidden === undefined || user.policy.IsHidden === hidden)
      .filter((user) => disabled === undefined || user.policy.IsDisabled === disabled)
      .sort((a, b) => (a.name < b.name ? -1 : 1));
    return answer(
      c,
      users.map((user) => userDto(state, user)),
    );
  });
  routes.get('/Users/Me', (c) => answer(c, userDto(state, c.get('caller').user)));

  routes.post('/Users/New', async (c) => {
    administrator(c);
    const { Name, Password } = await readBody<{ Name: string; Password: string }>(c, ['Name', 'Password']);
    if (Name === undefined) return refuse(400, 'invalid');
    if (!Name.trim()) return missing('Name');
    if (!goodName(Name) || state.users.some((user) => user.name.toLowerCase() === Name.toLowerCase()))
      return refuse(400);
    const user: User = {
      id: md5(`${state.id} ${Name} ${randomId()}`),
      name: Name,
      password: Password ?? '',
      policy: defaultPolicy(),
      configuration: defaultConfiguration(),
    };
    state.users.push(user);
    state.admin.activity.add('UserCreated', `User ${Name} has been created`, { by: user.id });
    if (Password !== undefined) passwordChanged(user);
    return answer(c, { ...userDto(state, user), HasPassword: false, HasConfiguredPassword: false });
  });

  routes.post('/Users/Configuration', async (c) => {
    const user = editable(c, queryOf(c).id('userId'), 'User configuration update not allowed');
    user.configuration = { ...defaultConfiguration(), ...(await c.req.json()) };
    return done(c);
  });

  routes.post('/Users/Password', async (c) => {
    const { user: caller, token } = c.get('caller');
    const named = queryOf(c).id('userId');
    const user = editable(c, named, 'User is not allowed to update the password.');
    const body = await readBody<{ CurrentPw: string; NewPw: string; ResetPassword: boolean }>(c, [
      'CurrentPw',
      'NewPw',
      'ResetPassword',
    ]);
    if (body.ResetPassword) {
      if (isAdministrator(user)) refuse(400);
      user.password = '';
      passwordChanged(user);
      return done(c);
    }
    // An administrator who names himself is asked like anybody else.
    const asked = !isAdministrator(caller) || named === caller.id;
    if (asked && user.password !== (body.CurrentPw ?? '')) {
      state.admin.activity.refused(user, false);
      refuse(403, { json: 'Invalid user or password entered.' });
    }
    if (!body.NewPw && isAdministrator(user)) refuse(400);
    user.password = body.NewPw ?? '';
    passwordChanged(user);
    revoke(state, sessions, user, token.token);
    return done(c);
  });

  policyRoutes(routes, state, (user, except) => revoke(state, sessions, user, except));

  routes.post('/UserImage', async (c) => {
    const user = editable(c, queryOf(c).id('userId'), 'User is not allowed to update the image.');
    const data = Buffer.from(await c.req.text(), 'base64');
    user.image = { type: c.req.header('Content-Type') ?? 'image/png', data, tag: randomId() };
    return done(c);
  });
  routes.delete('/UserImage', (c) => {
    editable(c, queryOf(c).id('userId'), 'User is not allowed to delete the image.').image = undefined;
    return done(c);
  });

  const update = async (c: Call, id: string | undefined) => {
    const body = await c.req.json();
    const none = ['PasswordResetProviderId', 'AuthenticationProviderId'].filter(
      (name) => !body.Policy?.[name],
    );
    if (none.length) missing(...none.map((name) => `Policy.${name}`));
    const user = editable(c, id, 'User update not allowed.');
    if (body.Name !== undefined && body.Name !== user.name) {
      // Changing only the letter case is refused, too.
      if (
        !goodName(body.Name) ||
        state.users.some((one) => one.name.toLowerCase() === body.Name.toLowerCase())
      )
        refuse(400);
      user.name = body.Name;
      sessions.toUser(user.id, 'UserUpdated', userDto(state, user));
    }
    if (body.Configuration) user.configuration = { ...defaultConfiguration(), ...body.Configuration };
    return done(c);
  };
  routes.post('/Users', (c) => update(c, queryOf(c).id('userId')));

  routes.get('/Users/:id', (c) =>
    answer(c, userDto(state, state.user(pathId(c)) ?? refuse(404, { json: 'User not found' }))),
  );
  routes.post('/Users/:id', (c) => update(c, pathId(c)));
  routes.delete('/Users/:id', (c) => {
    administrator(c);
    const user = state.user(pathId(c)) ?? refuse(404, 'problem');
    if (state.users.length === 1) refuse(500);
    revoke(state, sessions, user);
    for (const list of [...state.library.ofKind('Playlist')]) {
      if (list.playlist?.ownerId !== user.id) continue;
      const heir = list.playlist.shares[0];
      if (heir)
        list.playlist = { ...list.playlist, ownerId: heir.userId, shares: list.playlist.shares.slice(1) };
      // What is open to all stays, though it is nobody's.
      else if (!list.playlist.open) state.library.remove(list.id);
    }
    if (isAdministrator(user) && !state.users.some((one) => one !== user && isAdministrator(one)))
      refuse(400);
    state.users = state.users.filter((one) => one !== user);
    state.admin.activity.add('UserDeleted', `User ${user.name} has been deleted`);
    return done(c);
  });

  routes.post('/Sessions/Logout', (c) => {
    const { token } = c.get('caller');
    state.tokens.delete(token.token);
    sessions.endDevice(token.deviceId);
    return done(c);
  });
};

const goodName = (name: string) =>
  /^[\p{L}\p{Mn}\p{Nd}\-'._@+]([\p{L}\p{Mn}\p{Nd} \-'._@+]*[\p{L}\p{Mn}\p{Nd}\-'._@+])?$/u.test(name);
