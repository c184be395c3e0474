import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { accessFor, useSessionStore } from '@/accounts/session';
import { secureStore } from '@/accounts/stores';
import { startServer } from '../../tests/unit/server';
import { decodeInvite, encodeInvite, type Invite, payloadFromText } from './inviteLink';
import { finishJoining, joinInvite, passwordErrorText, setOwnPassword, viewFor } from './joining';
import { clearPendingInvite, loadPendingInvite } from './pending';
import { sendInvite } from './sending';
import { DEFAULT_OPTIONS, type InviteOptions } from './sentInvites';

let den: Awaited<ReturnType<typeof startServer>>;
beforeAll(async () => {
  den = await startServer();
});
afterAll(() => den.close());
beforeEach(() => {
  useSessionStore.getState().removeServer(den.id);
  clearPendingInvite();
});

let people = 0;
async function invited(options: Partial<InviteOptions> = {}, url = den.url): Promise<Invite> {
  const { api } = await den.account('admin');
  const from = { serverId: den.id, serverName: 'Den', inviter: 'Sam', extensions: [] };
  const addresses = [{ url, label: 'internet' } as const];
  const { message } = await sendInvite(
    api,
    `Guest ${++people}`,
    { ...from, addresses },
    { ...DEFAULT_OPTIONS, ...options },
  );
  const decoded = decodeInvite(payloadFromText(message) ?? '');
  return decoded.ok ? decoded.invite : expect.unreachable('No invite');
}
const join = (invite: Invite) => joinInvite(invite, encodeInvite(invite));
const saved = () => useSessionStore.getState().accounts.servers.find(({ id }) => id === den.id);

test('an invite is forgotten only once its account is there', async () => {
  const invite = await invited();
  const step = await join(invite);
  if (step.name !== 'password') throw new Error(step.name);
  const full = vi.spyOn(secureStore, 'set').mockImplementationOnce(() => {
    throw new Error('The device is full');
  });
  await expect(finishJoining(invite, step.joined)).rejects.toThrow();
  expect(viewFor(loadPendingInvite()).step.name).toBe('confirm');
  full.mockRestore();
  await finishJoining(invite, step.joined);
  expect(useSessionStore.getState().session?.userName).toBe(invite.userName);
  expect(loadPendingInvite()).toBeNull();
});

test('whoever opens a used invite again on the same device stays signed in', async () => {
  const invite = await invited();
  const first = await join(invite);
  if (first.name !== 'password') throw new Error(first.name);
  await finishJoining(invite, first.joined);
  expect(await join(invite)).toMatchObject({ name: 'password' });
  const { session } = useSessionStore.getState();
  await expect(accessFor(session ?? expect.unreachable())?.api.get('/Users/Me')).resolves.toMatchObject({
    Name: invite.userName,
  });
});

test('of two devices with one invite the second hears that it was used', async () => {
  const invite = await invited();
  const [late, first] = [await join(invite), await join(invite)];
  if (late.name !== 'password' || first.name !== 'password') throw new Error(late.name);
  await setOwnPassword(first.joined, invite, 'northern lights');
  const failure = await setOwnPassword(late.joined, invite, 'southern lights').catch((it: unknown) => it);
  expect(passwordErrorText(failure, invite)).toMatch(/^This invite does not work any more.*Ask Sam/);
});

test('a password can be set again where only the answer was lost', async () => {
  const invite = await invited();
  const step = await join(invite);
  if (step.name !== 'password') throw new Error(step.name);
  await setOwnPassword(step.joined, invite, 'northern lights');
  const tried = ['never heard', 'northern lights'];
  const failure = await setOwnPassword(step.joined, invite, 'southern lights').catch((it: unknown) => it);
  expect(passwordErrorText(failure, invite)).toBe('No access. Try again.');
  await setOwnPassword(step.joined, invite, 'southern lights', tried);
  await expect(den.account(invite.userName, 'southern lights')).resolves.toBeTruthy();
});

test('a new password goes to nobody else, wherever the device is by then', async () => {
  const invite = await invited();
  const step = await join(invite);
  if (step.name !== 'password') throw new Error(step.name);
  await den.forget();
  const failure = await setOwnPassword(step.joined, { ...invite, serverId: 'barn' }, 'x').catch((it) => it);
  expect(passwordErrorText(failure, invite)).toMatch(/^Another server answered/);
  expect(await den.requests(/Password/)).toEqual([]);
});

test('who may only watch at home hears so elsewhere, and keeps the invite', async () => {
  const away = den.url.replace('localhost', '127.0.0.3');
  const step = await join(await invited({ allowRemote: false }, away));
  expect(step).toMatchObject({
    text: 'This account works only in the home network of Den. Open the invite again there.',
    keep: true,
  });
});

test('an invite goes on where the server has moved to since', async () => {
  const old = createServer(({ url }, response) => response.writeHead(301, { location: den.url + url }).end());
  await new Promise<void>((resolve) => old.listen(0, '127.0.0.1', resolve));
  const invite = await invited({}, `http://127.0.0.1:${(old.address() as AddressInfo).port}`);
  const step = await join(invite);
  if (step.name !== 'password') throw new Error(step.name);
  await finishJoining(invite, step.joined);
  expect(useSessionStore.getState().session).toMatchObject({
    userName: invite.userName,
    serverUrl: den.url,
  });
  old.close();
});

test('a link alone adds no address to a server that somebody uses', async () => {
  const { api: _, ...account } = await den.account('family');
  useSessionStore.getState().signIn(account);
  const before = saved()?.addresses;
  const invite = await invited();
  const wrong = { ...invite, addresses: [{ url: 'http://127.0.0.2:9', label: 'home' } as const] };
  expect(await join(wrong)).toEqual({ name: 'unreachable' });
  expect(saved()?.addresses).toEqual(before);
});

test('a device that can not keep the invite says so', async () => {
  const full = vi.spyOn(secureStore, 'set').mockImplementation(() => {
    throw new Error('The device is full');
  });
  expect((await join(await invited())).name).toBe('failed');
  full.mockRestore();
});
