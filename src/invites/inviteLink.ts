import { type AddressNetwork, normalizeServerUrl, type ServerAddress } from '@/accounts/addresses';
import { fromLinkText, toLinkText } from './linkText';

// An invite travels as JSON inside a link. Whoever holds the link can read it: never log one.

/** On which network an address of the server works; "vpn" is a private network other than the server's own. */
export type InviteLabel = AddressNetwork | 'vpn';
export type InviteAddress = { url: string; label: InviteLabel };

export type Invite = {
  serverId: string;
  serverName: string;
  /** In the inviter's order of preference. */
  addresses: InviteAddress[];
  userName: string;
  /** Works for one sign-in; the invited person then chooses another. */
  password: string;
  inviter: string;
  /** Manifest addresses. */
  extensions?: string[];
  /** In ms since the epoch. */
  expiresAt?: number;
};

export type InviteError = 'format' | 'version' | 'field' | 'address';
export type DecodedInvite = { ok: true; invite: Invite } | { ok: false; error: InviteError };

const INVITE_VERSION = 1;
/** The web page in front of every link; a build for a page of its own sets its address. */
export const INVITE_SITE = process.env.EXPO_PUBLIC_INVITE_SITE || 'https://quorvane.example/join';
export const INVITE_SCHEME = 'quorvane://join';
export const INVITE_DAYS = 7;
export const INVITE_LIFETIME_MS = INVITE_DAYS * 24 * 3_600_000;
/** Some apps cut very long words when a link is pasted. */
const LINK_CHUNK = 200;

export const LIMITS = {
  encoded: 4096,
  serverId: 64,
  serverName: 100,
  url: 512,
  addresses: 8,
  userName: 128,
  passwordMin: 12,
  passwordMax: 128,
  inviter: 100,
  extensions: 10,
};

const LETTERS: Record<InviteLabel, string> = { internet: 'i', tailscale: 't', vpn: 'v', home: 'h' };
const LABELS = new Map(Object.entries(LETTERS).map(([label, letter]) => [letter, label as InviteLabel]));

// Writing

/** Half of a surrogate pair has no UTF-8 form. */
const wellFormed = (_key: string, value: unknown) =>
  typeof value === 'string' ? value.replace(/[\ud800-\udfff]/gu, '\ufffd') : value;

export function encodeInvite(invite: Invite): string {
  const wire = {
    v: INVITE_VERSION,
    sid: invite.serverId,
    sn: invite.serverName,
    a: invite.addresses.map(({ url, label }) => [url, LETTERS[label]]),
    u: invite.userName,
    p: invite.password,
    by: invite.inviter,
    x: invite.extensions?.length ? invite.extensions : undefined,
    e: invite.expiresAt === undefined ? undefined : Math.floor(invite.expiresAt / 1000),
  };
  return toLinkText(JSON.stringify(wire, wellFormed));
}

const linkPayload = (payload: string): string =>
  (payload.match(new RegExp(`.{1,${LINK_CHUNK}}`, 'g')) ?? []).join('.');

export const inviteLink = (invite: Invite): string => `${INVITE_SITE}#${linkPayload(encodeInvite(invite))}`;

// Reading

const literally = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
/** Behind the app's scheme, "?" begins the link of a nearby session. */
const LINK = new RegExp(
  `(?:${literally(INVITE_SITE)}/?#|${literally(INVITE_SCHEME)}(?:/?#|/))([\\w.-]+)`,
  'i',
);

/** The first invite link anywhere in a text, such as a whole message. */
export const payloadFromText = (text: string): string | null =>
  LINK.exec(text)?.[1]?.replaceAll('.', '') || null;

export function decodeInvite(payload: string): DecodedInvite {
  const encoded = payload.replaceAll('.', '');
  if (!encoded || encoded.length > LIMITS.encoded) return failed('format');
  const json = fromLinkText(encoded);
  if (json === null) return failed('format');
  try {
    return validateWire(JSON.parse(json));
  } catch {
    return failed('format');
  }
}

const failed = (error: InviteError): DecodedInvite => ({ ok: false, error });

/** Without control characters. */
const isText = (value: unknown, least: number, most: number): value is string =>
  typeof value === 'string' &&
  value.length >= least &&
  value.length <= most &&
  !/[^ -~\x80-\uffff]/.test(value);

function validateWire(value: unknown): DecodedInvite {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return failed('format');
  const { v, sid, sn, a, u, p, by, x, e } = value as Record<string, unknown>;
  if (v !== INVITE_VERSION) return failed('version');
  if (
    !isText(sid, 1, LIMITS.serverId) ||
    !/^[\da-f-]+$/i.test(sid) ||
    !isText(sn, 1, LIMITS.serverName) ||
    !isText(u, 1, LIMITS.userName) ||
    !isText(p, LIMITS.passwordMin, LIMITS.passwordMax) ||
    !isText(by, 0, LIMITS.inviter)
  )
    return failed('field');
  const addresses = readAddresses(a);
  if (!addresses) return failed('address');
  const extensions = 'x' in value ? readExtensions(x) : [];
  if (!extensions || ('e' in value && !isExpiry(e))) return failed('field');
  const invite: Invite = { serverId: sid, serverName: sn, addresses, userName: u, password: p, inviter: by };
  if (extensions.length) invite.extensions = extensions;
  if (isExpiry(e)) invite.expiresAt = e * 1000;
  return { ok: true, invite };
}

const safeServerUrl = (value: unknown): string | null =>
  typeof value === 'string' && value.length <= LIMITS.url && /^https?:\/\//i.test(value)
    ? normalizeServerUrl(value)
    : null;

/** Null when any of them can't be used: a link is taken whole or not at all. */
function readAddresses(value: unknown): InviteAddress[] | null {
  if (!Array.isArray(value) || !value.length || value.length > LIMITS.addresses) return null;
  const addresses = new Map<string, InviteAddress>();
  for (const entry of value) {
    const [address, letter] = Array.isArray(entry) && entry.length === 2 ? entry : [];
    const url = safeServerUrl(address);
    const label = LABELS.get(letter);
    if (!url || !label) return null;
    if (!addresses.has(url)) addresses.set(url, { url, label });
  }
  return [...addresses.values()];
}

export const safeManifestUrl = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= LIMITS.url && /^https?:\/\/[^\s/?#@]+(\/\S*)?$/i.test(value);

const readExtensions = (value: unknown): string[] | null =>
  Array.isArray(value) && value.length <= LIMITS.extensions && value.every(safeManifestUrl)
    ? [...new Set(value)]
    : null;

/** In whole seconds, within this century. */
const isExpiry = (value: unknown): value is number =>
  Number.isInteger(value) && Number(value) >= 1_577_836_800 && Number(value) <= 4_102_444_800;

// What an invite means

export const inviteExpired = ({ expiresAt }: Invite, now: number): boolean =>
  expiresAt !== undefined && now >= expiresAt;

const kindForLabel = (label: InviteLabel): ServerAddress['kind'] =>
  label === 'home' ? 'internal' : 'external';

export const savedAddresses = ({ addresses }: Invite): ServerAddress[] =>
  addresses.map(({ url, label }) => ({ url, kind: kindForLabel(label) }));

/** What the invited person must switch on first, when no address works without. */
export function needsTunnel(addresses: readonly InviteAddress[]): 'tailscale' | 'vpn' | null {
  if (!addresses.length || addresses.some(({ label }) => label === 'internet' || label === 'home'))
    return null;
  return addresses.every(({ label }) => label === 'tailscale') ? 'tailscale' : 'vpn';
}
