import { addressNetwork, isTrusted, type ServerAddress } from '@/accounts/addresses';
import type { InviteAddress, InviteLabel } from './inviteLink';

// Which addresses of a server an invite takes along.

export const LABEL_TEXT: Record<InviteLabel, string> = {
  internet: 'Internet',
  tailscale: 'Tailscale',
  vpn: 'VPN',
  home: 'Home network',
};

/** `vpn`: the addresses that the user marked as those of a private network. */
function labelFor({ url, kind }: ServerAddress, vpn: ReadonlySet<string>): InviteLabel {
  const network = addressNetwork(url);
  return network === 'home' && (kind === 'external' || vpn.has(url)) ? 'vpn' : network;
}

export const addressChoices = (
  addresses: readonly ServerAddress[],
  vpn: ReadonlySet<string> = new Set(),
): InviteAddress[] =>
  addresses.filter(isTrusted).map((address) => ({ url: address.url, label: labelFor(address, vpn) }));

/** Who may only watch at home needs the addresses there, and tries them first. */
export function chosenAddresses(
  choices: readonly InviteAddress[],
  chosen: ReadonlySet<string> | null,
  allowRemote: boolean,
): InviteAddress[] {
  const taken = choices.filter(({ url, label }) => chosen?.has(url) ?? (label !== 'home' || !allowRemote));
  if (allowRemote) return taken;
  const isHome = ({ label }: InviteAddress) => label === 'home';
  return [...taken.filter(isHome), ...taken.filter((it) => !isHome(it))];
}

export const addressWarning = (addresses: readonly InviteAddress[]): 'none' | 'home-only' | null =>
  addresses.length === 0 ? 'none' : addresses.every(({ label }) => label === 'home') ? 'home-only' : null;
