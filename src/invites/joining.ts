import type { AuthenticationResult } from '@jellyfin/sdk/lib/generated-client/models';
import { findServer as findSaved } from '@/accounts/book';
import { apiWithNew, getApi } from '@/accounts/client';
import { serverTime } from '@/accounts/clock';
import { describeError } from '@/accounts/errors';
import { pickAddress } from '@/accounts/probing';
import { probeSystemInfo } from '@/accounts/publicInfo';
import { useSessionStore } from '@/accounts/session';
import { whileSigningIn } from '@/accounts/unauthorized';
import { authenticateByName } from '@/api/server';
import { completeSignIn, meetAgain, Refusal, renewSaved } from '@/signin/login';
import { offerExtensionsLater } from './extensionOffer';
import { decodeInvite, type Invite, inviteExpired, savedAddresses } from './inviteLink';
import { inviteErrorText, inviteExpiredText } from './inviteTexts';
import { changeOwnPassword } from './inviteUsers';
import { clearPendingInvite, savePendingInvite } from './pending';

/** Let in with the one-time password. It is kept nowhere until the account is the active one. */
export type JoinedAccount = { url: string; version: string | null; result: AuthenticationResult };

export type AcceptStep =
  | { name: 'paste'; error?: string }
  | { name: 'confirm' | 'joining' | 'unreachable' }
  | { name: 'password'; joined: JoinedAccount }
  /** `keep`: the invite may still be used, elsewhere. */
  | { name: 'failed'; title?: string; text: string; keep?: boolean };

export type InviteView =
  { invite: Invite; payload: string; step: AcceptStep } | { invite: null; step: AcceptStep };

const NO_INVITE = 'This is not an invite link. Copy the full link from the message.';

const expired = (invite: Invite): AcceptStep => ({
  name: 'failed',
  title: 'This invite expired',
  text: inviteExpiredText(invite),
});

const isOver = (invite: Invite) => inviteExpired(invite, serverTime(invite.serverId));

/** `wasOpened`: the user chose a text, and hears when there is no invite in it. */
export function viewFor(payload: string | null, wasOpened = false): InviteView {
  if (!payload) return { invite: null, step: { name: 'paste', error: wasOpened ? NO_INVITE : undefined } };
  const decoded = decodeInvite(payload);
  if (!decoded.ok) return { invite: null, step: { name: 'paste', error: inviteErrorText(decoded.error) } };
  const { invite } = decoded;
  return { invite, payload, step: isOver(invite) ? expired(invite) : { name: 'confirm' } };
}

type Reached = { state: 'ok'; url: string; version: string | null };

/** Where the invite's own server answers: since the link was made, its address may lead on to another. */
async function reachInvite(
  invite: Invite,
): Promise<Reached | { state: 'wrong-server' } | { state: 'unreachable' }> {
  const { address, results } = await pickAddress(savedAddresses(invite), invite.serverId, probeSystemInfo);
  const found = results.find(({ url }) => url === address?.url);
  if (found?.ok) return { state: 'ok', url: found.movedTo ?? found.url, version: found.version ?? null };
  const isOthers = results.some((it) => !it.ok && it.reason === 'wrong-server');
  return isOthers ? { state: 'wrong-server' } : { state: 'unreachable' };
}

const usedText = ({ inviter }: Invite) =>
  `This invite does not work any more. It was used, revoked or it expired. Ask ${inviter || 'the person who invited you'} for a new invite.`;

/** Some people open the app by the link in the message each time. */
const hasJoined = ({ serverId, userName }: Invite) =>
  findSaved(useSessionStore.getState().accounts, serverId)?.users.some(
    (user) => user.userName === userName && !user.signIn,
  );

function refusal(failure: unknown, invite: Invite): AcceptStep {
  const { serverName, userName } = invite;
  const { kind, title, message } = describeError(failure);
  if (kind === 'auth' && hasJoined(invite))
    return {
      name: 'failed',
      title: 'You have joined already',
      text: `${userName} is signed in to ${serverName} on this device.`,
    };
  if (kind === 'forbidden')
    return {
      name: 'failed',
      text: `This account works only in the home network of ${serverName}. Open the invite again there.`,
      keep: true,
    };
  return { name: 'failed', text: kind === 'auth' ? usedText(invite) : `${title}. ${message}` };
}

/** A link alone adds no address to a server that somebody here already uses: its keys would go there. */
function saveServer(invite: Invite): void {
  const { accounts, addServer } = useSessionStore.getState();
  if (findSaved(accounts, invite.serverId)?.users.length) return;
  const { serverId, serverName } = invite;
  addServer({ serverId, serverName, addresses: savedAddresses(invite) });
}

/** Signs in once with the password of the invite, and says which step comes next. */
export async function joinInvite(invite: Invite, payload: string): Promise<AcceptStep> {
  if (isOver(invite)) return expired(invite);
  try {
    savePendingInvite(payload);
    saveServer(invite);
    const reached = await reachInvite(invite);
    if (reached.state === 'unreachable') return { name: 'unreachable' };
    if (reached.state === 'wrong-server')
      return {
        name: 'failed',
        text: `A different server answers at the address of ${invite.serverName}. Quorvane did not send the invite there. Ask for a new invite.`,
      };
    const { url, version } = reached;
    const { serverId, serverName } = invite;
    const result = await whileSigningIn(serverId, async () => {
      const answer = await authenticateByName(getApi(url, null), invite.userName, invite.password);
      await renewSaved({ url, serverId, serverName, version }, answer);
      return answer;
    });
    if (!result.AccessToken || !result.User?.Id) throw new Error('The server did not return a session.');
    return { name: 'password', joined: { url, version, result } };
  } catch (failure) {
    return refusal(failure, invite);
  }
}

/** `tried`: what earlier calls may have set, if only their answers were lost. */
export async function setOwnPassword(
  { url, result }: JoinedAccount,
  invite: Invite,
  password: string,
  tried: readonly string[] = [],
): Promise<void> {
  await meetAgain({ url, serverId: invite.serverId });
  const api = apiWithNew(url, result.AccessToken ?? '');
  const changeFrom = (current: string) => changeOwnPassword(api, result.User?.Id ?? '', current, password);
  let change = changeFrom(invite.password);
  for (const current of new Set(tried))
    change = change.catch((failure) => {
      if (describeError(failure).kind !== 'forbidden') throw failure;
      return changeFrom(current);
    });
  await change;
}

/** Whoever else has the link may have set a password meanwhile, which ends this sign-in. */
export function passwordErrorText(failure: unknown, invite: Invite): string {
  if (failure instanceof Refusal) return failure.message;
  const { kind, title } = describeError(failure);
  return kind === 'auth' ? usedText(invite) : `${title}. Try again.`;
}

/** The account becomes the active one. Only then is the invite forgotten: it can be opened again if this fails. */
export async function finishJoining(invite: Invite, { url, version, result }: JoinedAccount): Promise<void> {
  const { serverId, serverName, extensions = [] } = invite;
  if (extensions.length) offerExtensionsLater(extensions);
  await completeSignIn({ url, serverId, serverName, version }, result);
  clearPendingInvite();
  useSessionStore.getState().addServer({ serverId, serverName, addresses: savedAddresses(invite) });
}
