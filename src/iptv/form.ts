import { isHttpUrl, userAgentOf } from './addresses';
import { IptvError } from './errors';
import { kindName } from './readers';
import type { IptvProvider, ProviderSecrets } from './records';
import { readSecrets } from './secrets';
import { providerById } from './store';
import { normalizeXtreamInput } from './xtream';

// What the user types about a provider, and what becomes of it.

export type IptvProviderForm = { name: string; userAgent: string | null } & (
  | { kind: 'xtream'; server: string; username: string; password: string }
  | { kind: 'm3u'; playlistUrl: string; guideUrl: string | null }
);

const MAX_NAME = 60;

/** Without the password: a field left empty keeps the old one. The logins of shared providers stay hidden. */
export function formValues(id: string): IptvProviderForm | null {
  const provider = providerById(id);
  if (!provider) return null;
  const { name, userAgent, kind, server } = provider;
  const secrets = provider.sharedBy ? {} : readSecrets(id);
  return kind === 'xtream'
    ? { kind, name, server: server ?? '', username: secrets.username ?? '', password: '', userAgent }
    : { kind, name, playlistUrl: secrets.playlistUrl ?? '', guideUrl: secrets.guideUrl ?? null, userAgent };
}

export function fromInput(
  form: IptvProviderForm,
  { id, createdAt }: Pick<IptvProvider, 'id' | 'createdAt'>,
  stored: ProviderSecrets,
): { provider: IptvProvider; secrets: ProviderSecrets } {
  const common = {
    id,
    name: form.name.trim().slice(0, MAX_NAME) || kindName(form.kind),
    userAgent: userAgentOf(form.userAgent),
    createdAt,
    updatedAt: Date.now(),
    refreshedAt: null,
    channelCount: 0,
  };
  if (form.kind === 'm3u') {
    const playlistUrl = form.playlistUrl.trim();
    const guideUrl = form.guideUrl?.trim() || undefined;
    if (!isHttpUrl(playlistUrl) || (guideUrl && !isHttpUrl(guideUrl))) throw new IptvError('badAddress');
    return {
      provider: { ...common, kind: 'm3u', server: null, hasGuide: !!guideUrl },
      secrets: { playlistUrl, guideUrl },
    };
  }
  const address = normalizeXtreamInput(form.server);
  if (!address) throw new IptvError('badAddress');
  const username = form.username.trim() || address.username;
  const password = form.password || address.password || stored.password;
  if (!username || !password) throw new IptvError('denied');
  return {
    provider: { ...common, kind: 'xtream', server: address.server, hasGuide: true },
    secrets: { username, password },
  };
}
