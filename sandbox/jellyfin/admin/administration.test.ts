// @vitest-environment node
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { WebSocket } from 'ws';
import { type Sandbox, startSandbox } from '../../start';

let server: Sandbox;
const ids: Record<string, string> = { unknown: 'f'.repeat(32) };
const tokens: Record<string, string> = {};

/** `{name}` in a path stands for a known id. */
const call = async (who: string | null, method: string, path: string, body?: object) => {
  const token = who && tokens[who] ? `, Token="${tokens[who]}"` : '';
  const response = await fetch(server.url + path.replace(/\{(\w+)\}/g, (_, name) => ids[name] ?? name), {
    method,
    headers: {
      Authorization: `MediaBrowser Client="Test", Device="Phone", DeviceId="${who}", Version="1"${token}`,
      ...(body ? { 'Content-Type': 'application/json' } : {}),
    },
    body: body && JSON.stringify(body),
  });
  const text = await response.text();
  return { status: response.status, text, json: () => JSON.parse(text) };
};
const signIn = async (Username: string, Pw = Username) => {
  const { AccessToken, User } = (
    await call(Username, 'POST', '/Users/AuthenticateByName', { Username, Pw })
  ).json();
  tokens[Username] = AccessToken;
  ids[Username] = User.Id;
};

beforeAll(async () => {
  server = await startSandbox();
  await signIn('admin');
  await signIn('family');
  for (const { Name, Id } of (await call('admin', 'GET', '/Library/MediaFolders')).json().Items)
    ids[Name] = Id;
  for (const { Key, Id } of (await call('admin', 'GET', '/ScheduledTasks')).json()) ids[Key] = Id;
});
afterAll(() => server.close());

const RIGHTS = {
  AuthenticationProviderId: 'Jellyfin.Server.Implementations.Users.DefaultAuthenticationProvider',
  PasswordResetProviderId: 'Jellyfin.Server.Implementations.Users.DefaultPasswordResetProvider',
};

describe('the administration of a server', () => {
  it.each([
    ['nobody', 'GET', '/ScheduledTasks', 401, ''],
    ['family', 'GET', '/ScheduledTasks', 403, ''],
    ['family', 'POST', '/System/Shutdown', 403, ''],
    ['admin', 'POST', '/ScheduledTasks/Running/{unknown}', 404, 'Not Found'],
    ['admin', 'DELETE', '/ScheduledTasks/Running/{CleanLogFiles}', 500, 'Error processing request.'],
    ['admin', 'GET', '/System/Logs/Log', 400, 'The name field is required.'],
    ['admin', 'GET', '/System/Logs/Log?name=nope.log', 404, 'Log file not found.'],
    ['admin', 'GET', '/System/ActivityLog/Entries?limit=x', 400, "The value 'x' is not valid."],
    ['admin', 'DELETE', '/Devices?id=FAMILY', 404, 'Not Found'],
    ['admin', 'POST', '/Items/{unknown}/Refresh', 404, 'Not Found'],
    ['admin', 'POST', '/Users/New', 400, 'Error processing request.', { Name: 'Admin' }],
    ['admin', 'POST', '/Users/{family}/Policy', 400, 'ProviderId field is required.', { IsHidden: true }],
    [
      'admin',
      'POST',
      '/Users/{admin}/Policy',
      403,
      'at least one user',
      { ...RIGHTS, IsAdministrator: false },
    ],
    [
      'admin',
      'POST',
      '/Users/{admin}/Policy',
      403,
      'cannot be disabled',
      { ...RIGHTS, IsAdministrator: true, IsDisabled: true },
    ],
    ['admin', 'POST', '/Users/Password?userId={admin}', 403, 'Invalid user or password', { NewPw: 'x' }],
    ['family', 'POST', '/Users/Password?userId={admin}', 403, 'is not allowed', { NewPw: 'x' }],
  ])('answers %s: %s %s with %i %s', async (who, method, path, status, words, body?: object) => {
    const answer = await call(who, method, path, body);
    expect(answer.status).toBe(status);
    expect(answer.text).toContain(words);
    if (!words) expect(answer.text).toBe('');
  });

  it('keeps up with an administrator’s evening', async () => {
    // A child gets an account with films only, and none for grown-ups.
    const { Id, Policy } = (
      await call('admin', 'POST', '/Users/New', { Name: 'mia', Password: 'mia' })
    ).json();
    const rights = { ...Policy, EnableAllFolders: false, EnabledFolders: [ids.Films], MaxParentalRating: 10 };
    const films = async () =>
      (await call('mia', 'GET', '/Items?recursive=true&includeItemTypes=Movie')).json().TotalRecordCount;
    await signIn('mia');
    const all = await films();
    expect((await call('admin', 'POST', `/Users/${Id}/Policy`, rights)).status).toBe(204);
    expect((await call('mia', 'GET', '/UserViews')).text).not.toContain('"Music"');
    expect(await films()).toBeGreaterThan(0);
    expect(await films()).toBeLessThan(all);

    // He looks for new titles, hears how far that is, and gives it up.
    const heard: { MessageType: string; Data: { Key: string; State: string }[] }[] = [];
    const ears = new WebSocket(`${server.url.replace('http', 'ws')}/socket?ApiKey=${tokens.admin}`);
    ears.on('message', (data) => heard.push(JSON.parse(data.toString())));
    await new Promise((resolve) => ears.on('open', resolve));
    ears.send(JSON.stringify({ MessageType: 'ScheduledTasksInfoStart', Data: '0,100' }));
    const scan = async () => (await call('admin', 'GET', '/ScheduledTasks/{RefreshLibrary}')).json();
    await call('admin', 'POST', '/Library/Refresh');
    await expect.poll(async () => (await scan()).CurrentProgressPercentage).toBeGreaterThan(5);
    expect((await call('admin', 'DELETE', '/ScheduledTasks/Running/{RefreshLibrary}')).status).toBe(204);
    await expect.poll(scan).toMatchObject({ State: 'Idle', LastExecutionResult: { Status: 'Cancelled' } });
    const told = heard
      .filter(({ MessageType }) => MessageType === 'ScheduledTasksInfo')
      .map(({ Data }) => Data.find(({ Key }) => Key === 'RefreshLibrary')?.State);
    expect([...new Set(told)]).toEqual(['Running', 'Cancelling', 'Idle']);

    // The child's phone is lost: its entry goes, and its token with it.
    expect((await call('admin', 'DELETE', '/Devices?id=mia')).status).toBe(204);
    expect((await call('mia', 'GET', '/Users/Me')).status).toBe(401);
    const { Items } = (await call('admin', 'GET', '/System/ActivityLog/Entries?limit=3')).json();
    expect(Items[0]).toMatchObject({ Type: 'SessionEnded', Name: 'mia has disconnected from Phone' });

    // At last the server starts anew, and knows everybody who was signed in.
    const states = new Set<string>();
    const look = async () => {
      const state = await call('admin', 'GET', '/Users/Me').then(
        ({ status, text }) => (status === 200 ? 'on' : `${status} ${/loading|starting/.exec(text)}`),
        () => 'out of reach',
      );
      states.add(state);
      return state;
    };
    await call('admin', 'POST', '/System/Restart');
    await expect.poll(look).toBe('out of reach');
    expect(heard.at(-1)?.MessageType).toBe('ServerRestarting');
    await expect.poll(look).toBe('on');
    expect([...states]).toEqual(['on', 'out of reach', '503 starting', '503 loading']);
  });
});
