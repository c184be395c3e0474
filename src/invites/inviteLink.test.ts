import { expect, test } from 'vitest';
import {
  decodeInvite,
  encodeInvite,
  INVITE_SCHEME,
  INVITE_SITE,
  type Invite,
  inviteLink,
  needsTunnel,
  payloadFromText,
} from './inviteLink';
import { inviteMessage } from './inviteTexts';
import { toLinkText } from './linkText';

const invite: Invite = {
  serverId: '8123841AE011E2A8',
  serverName: 'Café 🛋️',
  addresses: [
    { url: 'https://den.example.org/media', label: 'internet' },
    { url: 'http://192.168.7.4:8096', label: 'home' },
  ],
  userName: 'nora',
  password: 'one-time-9371',
  inviter: 'Sam',
  extensions: ['https://extras.example.org/manifest.json'],
  expiresAt: 1_900_000_000_000,
};

test('an invite comes back whole from its link, also out of the middle of a message', () => {
  const link = inviteLink({ ...invite, expiresAt: 1_900_000_000_999 });
  expect(
    link
      .split('#')[1]
      ?.split('.')
      .map((piece) => piece.length)
      .slice(0, -1),
  ).toEqual([200]);
  const payload = payloadFromText(`Hi! ${inviteMessage(invite, link)} See you.`);
  expect(payload).toBe(encodeInvite(invite));
  expect(decodeInvite(payload ?? '')).toEqual({ ok: true, invite });
});

test.each([
  [`${INVITE_SCHEME.toUpperCase()}/#abc.def.`, 'abcdef'],
  [`${INVITE_SCHEME}/abc"`, 'abc'],
  [`${INVITE_SITE}/#abc?x`, 'abc'],
  [`${INVITE_SCHEME}?code=abc`, null],
  [`${INVITE_SITE.replace('https', 'http')}#abc`, null],
  [`${INVITE_SITE}#...`, null],
])('the invite in %s', (text, payload) => {
  expect(payloadFromText(text)).toBe(payload);
});

const wire = {
  v: 1,
  sid: 'ab-12',
  sn: 'Den',
  a: [['http://den', 'h']],
  u: 'nora',
  p: 'x'.repeat(12),
  by: '',
};

test.each([
  ['a later version', { v: 2 }, 'version'],
  ['no version', { v: '1' }, 'version'],
  ['an id that is none', { sid: 'g1' }, 'field'],
  ['a short password', { p: 'x'.repeat(11) }, 'field'],
  ['a control character', { u: 'no\nra' }, 'field'],
  ['no inviter', { by: undefined }, 'field'],
  ['no address', { a: [] }, 'address'],
  ['a wrong text before a wrong address', { u: '', a: [] }, 'field'],
  ['an address with a sign-in', { a: [['http://me@den', 'h']] }, 'address'],
  ['an unknown network', { a: [['http://den', 'H']] }, 'address'],
  ['extensions that are no list', { x: null }, 'field'],
  ['an extension with a sign-in', { x: ['https://me@den/'] }, 'field'],
  ['an expiry before its time', { e: 1_577_836_799 }, 'field'],
  ['a fraction of a second', { e: 1_577_836_800.5 }, 'field'],
])('%s is refused', (_case, change, error) => {
  const payload = toLinkText(JSON.stringify({ ...wire, ...change }));
  expect(decodeInvite(payload)).toEqual({ ok: false, error });
});

test.each(['', 'ab=', 'abcde', toLinkText('[]'), toLinkText('{'), '7aCA', 'A'.repeat(4100)])(
  '%s is no invite',
  (payload) => {
    expect(decodeInvite(payload)).toEqual({ ok: false, error: 'format' });
  },
);

test('equal addresses count once, with the first label; half a character is replaced', () => {
  const a = [
    ['http://Den/', 'h'],
    ['http://den', 'i'],
  ];
  expect(decodeInvite(toLinkText(JSON.stringify({ ...wire, a, x: [], e: 1_577_836_800 })))).toMatchObject({
    invite: { addresses: [{ url: 'http://den', label: 'home' }], expiresAt: 1_577_836_800_000 },
  });
  const broken = encodeInvite({ ...invite, serverName: 'Den \ud83d' });
  expect(decodeInvite(broken)).toMatchObject({ invite: { serverName: 'Den \ufffd' } });
});

test('a tunnel is needed when no address does without', () => {
  const on = (...labels: Invite['addresses'][number]['label'][]) =>
    needsTunnel(labels.map((label) => ({ url: `http://${label}`, label })));
  expect([on(), on('tailscale', 'tailscale'), on('tailscale', 'vpn'), on('vpn', 'internet')]).toEqual([
    null,
    'tailscale',
    'vpn',
    null,
  ]);
});
