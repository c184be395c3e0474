/** What can go wrong with a provider, and what the user reads then. */
const TEXTS = {
  network: 'Cannot reach the provider. Check the address and the connection.',
  http: 'The provider did not send the list.',
  denied: 'The provider did not accept the user name or password.',
  expired: 'The subscription at this provider has expired.',
  disabled: 'The provider has turned this account off.',
  notM3u: 'This address does not give an M3U playlist.',
  notXmltv: 'The guide address does not give an XMLTV guide.',
  empty: 'The provider sent no channels.',
  tooLarge: 'The list is too large for this device.',
  badAddress: 'Type an address that starts with http:// or https://.',
  answer: 'The provider sent an answer the app cannot read.',
};
export type IptvErrorKind = keyof typeof TEXTS;

export class IptvError extends Error {
  override readonly name = 'IptvError';

  constructor(
    readonly kind: IptvErrorKind,
    /** With the kind "http" only. */
    readonly status?: number,
  ) {
    super(kind);
  }
}

export function iptvErrorText(failure: unknown): string {
  if (!(failure instanceof IptvError)) {
    const isTooLarge = failure instanceof Error && /too large/i.test(failure.message);
    return isTooLarge ? TEXTS.tooLarge : TEXTS.network;
  }
  const { kind, status } = failure;
  if (kind !== 'http' || !status) return TEXTS[kind];
  if (status === 401 || status === 403) return TEXTS.denied;
  if (status === 404) return 'The provider does not have this list (HTTP 404).';
  return `The provider did not send the list (HTTP ${status}).`;
}

/**
 * Some providers have nothing to send for a moment. So long after a list last came, its absence is no failure: the
 * provider has none any more.
 */
const BELIEVED_AFTER_MS = 3 * 86_400_000;
export const isMoment = (lastCameAt: number): boolean =>
  Math.abs(Date.now() - lastCameAt) < BELIEVED_AFTER_MS;

/** A failure that nobody waits for. Its name tells enough: messages may hold addresses with a login. */
export const warn = (what: string, failure: unknown): void =>
  console.warn(`[iptv] ${what}`, failure instanceof Error ? failure.name : 'error');
