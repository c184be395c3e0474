import { INVITE_DAYS, type Invite, type InviteError } from './inviteLink';

export const inviteDate = (time: number): string =>
  new Date(time).toLocaleDateString('en-US', { year: 'numeric', month: 'long', day: 'numeric' });

export function inviteMessage(
  { inviter, serverName, expiresAt }: Pick<Invite, 'inviter' | 'serverName' | 'expiresAt'>,
  link: string,
): string {
  const text = `${inviter.trim() || 'Someone'} invited you to watch on ${serverName}. Open this link to join: ${link}`;
  return expiresAt === undefined ? text : `${text}\nThis link works until ${inviteDate(expiresAt)}.`;
}

export function inviteExpiredText({ inviter, expiresAt }: Invite): string {
  const on = expiresAt === undefined ? '' : ` on ${inviteDate(expiresAt)}`;
  const sender = inviter.trim() || 'the person who invited you';
  return `This invite expired${on}. Invites work for ${INVITE_DAYS} days. Ask ${sender} to send it again.`;
}

export function inviteErrorText(error: InviteError): string {
  switch (error) {
    case 'version':
      return 'This invite is from a newer version of Quorvane. Update the app, then open the link again.';
    case 'address':
      return 'The server address in this invite is not correct. Ask for a new invite.';
    default:
      return 'This invite link is not complete. Copy the full link and try again.';
  }
}
