import type { AuthenticationResult, UserDto } from '@jellyfin/sdk/lib/generated-client/models';
import { sameServerId } from '@/accounts/addresses';
import { findServer, findUser } from '@/accounts/book';
import { checkClaim, knowsToken } from '@/accounts/claims';
import { apiWithNew, dropApi } from '@/accounts/client';
import { describeError, offlineError } from '@/accounts/errors';
import { noteProbe } from '@/accounts/gatekeeper';
import { probeSystemInfo } from '@/accounts/publicInfo';
import { useSessionStore } from '@/accounts/session';
import { queryClient, queryKeys } from '@/api/cache';
import { logout } from '@/api/server';
import { askSameServer } from '@/servers/sameServer';
import type { SignInTarget } from '@/servers/signInTarget';

/** Why nobody was signed in, in a sentence for the user. */
export class Refusal extends Error {}

const ANOTHER = 'Another server answered here than a moment ago. Try again.';
const PROOF_TIMEOUT_MS = 20_000;

const savedServer = ({ serverId }: SignInTarget) => findServer(useSessionStore.getState().accounts, serverId);

/** The name of somebody whose last sign-in there was lost on its way. */
export const expectedUser = (target: SignInTarget): string =>
  savedServer(target)?.users.find(({ signIn }) => signIn === 'needed')?.userName ?? '';

const isOfTarget = ({ ServerId }: AuthenticationResult, { serverId }: SignInTarget) =>
  !ServerId || sameServerId(ServerId, serverId);

/**
 * For whoever is about to send a password: since the page was opened the device may have come into another network, where
 * somebody else answers.
 */
export async function meetAgain({ url, serverId }: Pick<SignInTarget, 'url' | 'serverId'>): Promise<void> {
  if (!/^http:/i.test(url)) return;
  const { id } = await probeSystemInfo(url, PROOF_TIMEOUT_MS);
  if (!sameServerId(id, serverId)) throw new Refusal(ANOTHER);
}

/** Null when the server that answered is the one that it says it is. */
async function refusalOf(
  target: SignInTarget,
  answer: AuthenticationResult,
  isWanted: () => boolean,
): Promise<string | null> {
  if (!isOfTarget(answer, target)) return ANOTHER;
  const known = savedServer(target);
  if (!known) return null;
  const claim = await checkClaim(known, target.url, answer.AccessToken ?? '');
  const { name } = known;
  const question = `${target.url} says that it is ${name}, which does not answer at your addresses now. If it is yours, the app signs in there from now on.`;
  if (
    claim === 'true' ||
    (claim === 'open' && isWanted() && (await askSameServer(question, { givesKey: true })))
  )
    return null;
  return `This is another server than ${name}, with the same id. Remove ${name} from this device to sign in here.`;
}

/**
 * Makes the account that the server let in the active one. False when nobody waits for it any more: then nothing changes,
 * and no session stays behind on the server.
 */
export async function completeSignIn(
  target: SignInTarget,
  answer: AuthenticationResult,
  isWanted: () => boolean = () => true,
): Promise<boolean> {
  const { AccessToken: token, User } = answer;
  if (!token || !User?.Id) throw new Error('The server did not return a session.');
  const refusal = await refusalOf(target, answer, isWanted);
  if (!isWanted()) {
    await dropSignIn(target, answer);
    return false;
  }
  if (refusal) {
    await endSession(target, token);
    throw new Refusal(refusal);
  }
  const serverId = savedServer(target)?.id ?? target.serverId;
  // Who gave the key out need not say first who it is.
  noteProbe(serverId, { url: target.url, ok: true, ms: 0 });
  useSessionStore.getState().signIn({
    serverUrl: target.url,
    serverId: target.serverId,
    serverName: target.serverName,
    serverVersion: target.version,
    userId: User.Id,
    userName: User.Name || 'User',
    userImageTag: User.PrimaryImageTag || null,
    token,
  });
  // Menus would else get their rows for administrators a moment after they have opened. What was known before stays, or is
  // brought back as the newer: the next look compares with it what the account may see.
  const me = queryKeys.me({ serverId, userId: User.Id });
  queryClient.setQueryData<UserDto>(me, (known) => known ?? User, { updatedAt: 1 });
  return true;
}

async function endSession({ url }: SignInTarget, token: string): Promise<void> {
  const api = apiWithNew(url, token);
  await logout(api).catch(() => {});
  dropApi(api);
}

/**
 * A sign-in ends the token of an account that is saved already: the new one takes its place. False where none is. Fails where
 * nobody can say whether the new one is still good.
 */
export async function renewSaved(target: SignInTarget, answer: AuthenticationResult): Promise<boolean> {
  const { AccessToken: token, User } = answer;
  const server = isOfTarget(answer, target) ? savedServer(target) : null;
  if (!token || !server || !User?.Id) return false;
  const scope = { serverId: server.id, userId: User.Id };
  const account = () => findUser(useSessionStore.getState().accounts, scope);
  const known = account();
  if (!known || (await checkClaim(server, target.url, token)) !== 'true') return false;
  // After a later sign-in, whose answer was faster, this one is dead.
  const isGood = await knowsToken(target.url, server.id, token);
  // That answer may have come meanwhile, or the user has signed out.
  if (account() !== known) return renewSaved(target, answer);
  if (isGood !== false) useSessionStore.getState().renewToken(scope, token);
  if (isGood === null) throw offlineError();
  return true;
}

/**
 * For an answer that came after the user had gone: nothing changes, and no session stays behind on the server. Fails where that
 * may have cost a saved account its token.
 */
export async function dropSignIn(target: SignInTarget, answer: AuthenticationResult): Promise<void> {
  const { AccessToken: token, User } = answer;
  if (!token || (await renewSaved(target, answer))) return;
  await endSession(target, token);
  if (savedServer(target)?.users.some(({ userId }) => userId === User?.Id)) throw new Error('Nobody waited.');
}

// Quick Connect codes

export const CODE_LENGTH = 6;

export const cleanCode = (text: string): string => text.replace(/\D/g, '').slice(0, CODE_LENGTH);
export const isCompleteCode = (text: string): boolean => /^\d+$/.test(text) && text.length === CODE_LENGTH;

/** What the QR code holds: it opens the approval in the app of a signed-in device. */
export const quickConnectLink = (code: string, serverId: string): string =>
  `quorvane://quick-connect?code=${cleanCode(code)}&server=${encodeURIComponent(serverId)}`;

// What went wrong

const NOT_NOW = "This account may not sign in here now. Ask the server's administrator.";

const QUICK_CONNECT_OFF = 'It was turned off on the server.';

export function signInErrorText(failure: unknown): string {
  if (failure instanceof Refusal) return failure.message;
  const { kind, title, message } = describeError(failure);
  if (kind === 'auth') return 'Wrong username or password.';
  return kind === 'forbidden' ? NOT_NOW : `${title}. ${message}`;
}

export function quickConnectErrorText(failure: unknown): string {
  if (failure instanceof Refusal) return failure.message;
  const { kind, message } = describeError(failure);
  const reason = {
    notFound: 'The code has expired. Start again.',
    forbidden: NOT_NOW,
    auth: QUICK_CONNECT_OFF,
  }[kind as string];
  return `Quick Connect stopped. ${reason ?? message}`;
}

export function approveErrorText(failure: unknown): string {
  const { kind, title, message } = describeError(failure);
  switch (kind) {
    case 'notFound':
      return 'The server does not know this code. Check the code, or make a new one on the other device. A code works for a few minutes only.';
    case 'auth':
      return 'The server did not accept the code. Quick Connect may be off on this server.';
    case 'forbidden':
      return 'This account cannot approve this code.';
    case 'server':
      return 'This code was already approved, or the server had a problem.';
    default:
      return `${title}. ${message}`;
  }
}
