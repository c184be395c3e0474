import type { ApiClient } from '@/accounts/client';
import { serverTime } from '@/accounts/clock';
import { describeError } from '@/accounts/errors';
import { makeOneTimePassword, usernameFor } from './credentials';
import {
  decodeInvite,
  encodeInvite,
  INVITE_LIFETIME_MS,
  type Invite,
  inviteLink,
  LIMITS,
  safeManifestUrl,
} from './inviteLink';
import { inviteMessage } from './inviteTexts';
import {
  cleanExpiredInvites,
  createInvitedUser,
  deleteUser,
  getUser,
  setPasswordAsAdmin,
} from './inviteUsers';
import {
  addRecord,
  DEFAULT_OPTIONS,
  type InviteOptions,
  newRecord,
  removeRecord,
  type SentInvite,
  wasNeverThere,
} from './sentInvites';

/** What the card of a new invite shows and shares. Its link holds the password, which stands nowhere else. */
export type SentLink = { userName: string; link: string; expiresAt: number; message: string };

/** All of an invite but who it is for. */
export type Sender = Pick<Invite, 'serverId' | 'serverName' | 'addresses' | 'inviter'> & {
  extensions: string[];
};

export const NO_ADDRESS = 'Choose at least one address.';

/** Why nothing was sent, for the user. */
export class NotSent extends Error {}

/** As much as the other side's app can read. A link that it refuses would leave an account that nobody can use. */
export function fittingInvite({ extensions = [], ...invite }: Invite): Invite | null {
  const fitting = {
    ...invite,
    serverName: invite.serverName.slice(0, LIMITS.serverName) || 'Jellyfin',
    inviter: invite.inviter.slice(0, LIMITS.inviter),
    addresses: invite.addresses.slice(0, LIMITS.addresses),
  };
  const offered = extensions.filter(safeManifestUrl).slice(0, LIMITS.extensions);
  for (let count = offered.length; count >= 0; count--) {
    const candidate = { ...fitting, ...(count && { extensions: offered.slice(0, count) }) };
    if (decodeInvite(encodeInvite(candidate)).ok) return candidate;
  }
  return null;
}

/** Makes sure of the link before the server hears of anybody. */
function prepare(sender: Sender, userName: string, password: string): Invite {
  if (!sender.addresses.length) throw new NotSent(NO_ADDRESS);
  const expiresAt = Date.now() + INVITE_LIFETIME_MS;
  const invite = fittingInvite({ ...sender, userName, password, expiresAt });
  if (!invite) throw new NotSent('These addresses do not fit into a link. Choose fewer, or shorter ones.');
  return invite;
}

function passwordNow(noPassword: string): string {
  try {
    return makeOneTimePassword();
  } catch {
    throw new NotSent(noPassword);
  }
}

function sent(invite: Invite, userId: string, options: InviteOptions): SentLink {
  const { serverId, userName } = invite;
  const record = newRecord({ serverId, userId, userName, options }, serverTime(serverId));
  addRecord(record);
  const expiresAt = Date.parse(record.expiresAt);
  const link = inviteLink({ ...invite, expiresAt });
  return { userName, link, expiresAt, message: inviteMessage({ ...invite, expiresAt }, link) };
}

export async function sendInvite(
  api: ApiClient,
  name: string,
  sender: Sender,
  options: InviteOptions,
): Promise<SentLink> {
  const userName = usernameFor(name);
  if (!userName) throw new NotSent('Enter a name with letters or numbers.');
  const password = passwordNow(
    'This app version cannot make a safe password. Update the app, or invite from the web app.',
  );
  const invite = prepare(sender, userName, password);
  const { serverId } = sender;
  // The name may be that of somebody who never came.
  await cleanExpiredInvites(api, serverId);
  return sent(invite, await createInvitedUser(api, serverId, userName, password, options), options);
}

/** Since the list was read they may have joined: the account with all that was watched is theirs, and so is the password. */
async function checkUnused(api: ApiClient, { userId, userName }: SentInvite): Promise<void> {
  if (!wasNeverThere(await getUser(api, userId))) throw new NotSent(`${userName} has joined already.`);
}

/** Deletes the account. */
export async function revokeInvite(api: ApiClient, invite: SentInvite): Promise<void> {
  if (!invite.expired) {
    await checkUnused(api, invite);
    await deleteUser(api, invite.userId);
  }
  removeRecord(invite.serverId, invite.userId);
}

/** The link that was sent before stops working. */
export async function sendAgain(api: ApiClient, before: SentInvite, sender: Sender): Promise<SentLink> {
  const { serverId, userId, userName, options = DEFAULT_OPTIONS, expired } = before;
  const password = passwordNow('This app version cannot make a safe password.');
  const invite = prepare(sender, userName, password);
  if (!expired) {
    await checkUnused(api, before);
    await setPasswordAsAdmin(api, userId, password);
    return sent(invite, userId, options);
  }
  const newId = await createInvitedUser(api, serverId, userName, password, options);
  removeRecord(serverId, userId);
  return sent(invite, newId, options);
}

// What went wrong

const refusedName = (userName: string) =>
  `The server did not accept the name "${userName}". A user with this name`;

export function sendErrorText(failure: unknown, name: string): string {
  if (failure instanceof NotSent) return failure.message;
  const { kind, status, title, message } = describeError(failure);
  if (status === 400) return `${refusedName(usernameFor(name))} can exist already. Use another name.`;
  if (kind === 'forbidden' || kind === 'auth')
    return 'Your account cannot add users on this server. Only an administrator can.';
  return `${title}. ${message}`;
}

export function sendAgainErrorText(failure: unknown, userName: string): string {
  if (failure instanceof NotSent) return failure.message;
  const { status, title } = describeError(failure);
  return status === 400 ? `${refusedName(userName)} exists already.` : title;
}
