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

test('Live TV opens in a tab that a phone has', () => {
  expect(to('quorvane://live-tv')).toBe('/(tabs)/(home)/live-tv');
  expect(to('/live-tv/films?id=1')).toBe('/(tabs)/(home)/live-tv/films?id=1');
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
