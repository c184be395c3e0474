import { expect, test } from 'vitest';
import { encodeInvite, INVITE_SCHEME, type Invite } from '@/invites/inviteLink';
import { takeIncomingInvite } from '@/invites/pending';
import { redirectSystemPath } from './links';

const to = (path: string) => redirectSystemPath({ path, initial: true });

test.each(['#', '/#', '/'])('an invite behind "%s" opens its page and waits there', (mark) => {
  const payload = encodeInvite({
    serverId: 'ab12',
    serverName: 'Den',
    addresses: [{ url: 'https://den.example.org', label: 'internet' }],
    userName: 'nora',
    password: 'once',
    inviter: 'Sam',
  } as Invite);
  const inPieces = payload.replace(/(.{200})(?=.)/g, '$1.');
  expect(to(`${INVITE_SCHEME}${mark}${inPieces}`)).toBe('/accept-invite');
  expect(takeIncomingInvite()).toBe(payload);
});

test.each([
  'quorvane://join?s=1',
  'quorvane://quick-connect?code=123456',
  'quorvane://item/7',
  '/sign-in',
  'quorvane://%',
])('%s stays as it is', (link) => {
  expect(to(link)).toBe(link);
});

test.each([
  ['quorvane://add-account/login?url=http%3A%2F%2Fevil&serverName=Den&replaces=1', '/add-account'],
  ['quorvane:///sign-in//login/', '/sign-in'],
  ['//add-account/login', '/add-account'],
  ['/(x)/add-account/y/../%6Cogin?url=1', '/add-account'],
  ['https://quorvane.example/add-account/login', '/add-account'],
  [
    `quorvane://expo-development-client/?url=${encodeURIComponent('quorvane://add-account/login?url=1')}`,
    '/add-account',
  ],
])('%s cannot fill the form for a password', (link, expected) => {
  expect(to(link)).toBe(expected);
});
