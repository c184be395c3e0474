import type { AuthenticationResult } from '@jellyfin/sdk/lib/generated-client/models';
import { findServer, findUser } from '@/accounts/book';
import { apiWithNew, dropApi } from '@/accounts/client';
import { describeError } from '@/accounts/errors';
import { useSessionStore } from '@/accounts/session';
import { logout } from '@/api/server';
import type { SignInTarget } from '@/servers/signInTarget';

/** Makes the account that the server let in the active one. */
export function completeSignIn(
  target: SignInTarget,
  { AccessToken, ServerId, User }: AuthenticationResult,
): void {
  if (!AccessToken || !User?.Id) throw new Error('The server did not return a session.');
  useSessionStore.getState().signIn({
    serverUrl: target.url,
    serverId: ServerId || target.serverId,
    serverName: target.serverName,
    serverVersion: target.version,
    userId: User.Id,
    userName: User.Name || 'User',
    userImageTag: User.PrimaryImageTag || null,
    token: AccessToken,
  });
}

/**
 * For an answer that came after the user had gone: nothing changes, and no session stays behind on the server. Where
 * the account is a saved one, this sign-in has ended its token, so the new one takes its place.
 */
export async function dropSignIn(target: SignInTarget, answer: AuthenticationResult): Promise<void> {
  const { AccessToken: token, ServerId, User } = answer;
  if (!token) return;
  const { accounts, renewToken } = useSessionStore.getState();
  const server = findServer(accounts, ServerId || target.serverId);
  const scope = server && User?.Id ? { serverId: server.id, userId: User.Id } : null;
  if (scope && findUser(accounts, scope)) return renewToken(scope, token);
  const api = apiWithNew(target.url, token);
  await logout(api).catch(() => {});
  dropApi(api);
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
  const { kind, title, message } = describeError(failure);
  if (kind === 'auth') return 'Wrong username or password.';
  return kind === 'forbidden' ? NOT_NOW : `${title}. ${message}`;
}

export function quickConnectErrorText(failure: unknown): string {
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
