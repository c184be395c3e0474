import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { getApi } from '@/accounts/client';
import { lentToken } from '@/accounts/gatekeeper';
import { type Session, useSessionStore } from '@/accounts/session';
import { isAdministrator } from '@/api/server';
import type { Option, RequestTemplate } from './format/calls';
import { hasGrant } from './permissions';
import type { InstalledExtension } from './records';
import {
  type AccountContext,
  buildHeaders,
  buildRequest,
  type ExtensionHttpRequest,
  FEED_TIMEOUT_MS,
  parseOptions,
  send,
} from './requests';
import { readSecret } from './secrets';
import { accountKey, extensionsState } from './store';
import type { TemplateScopes } from './templates';
import { type AccountFacts, effectiveValues } from './values';

// What an extension's requests are made of: who asks, for which item, with which settings.

const contextOf = ({ serverUrl, serverId, userId, userName }: Session): AccountContext => ({
  serverUrl,
  serverId,
  userId,
  userName,
});

export function currentAccount(): AccountContext | null {
  const { session } = useSessionStore.getState();
  return session && contextOf(session);
}

/** The signed-in account as this extension may know it: with its token only where the user allowed that. */
export async function accountFor(ext: InstalledExtension): Promise<AccountContext | null> {
  const { session } = useSessionStore.getState();
  if (!session || !hasGrant(ext, 'jellyfinToken')) return session && contextOf(session);
  const token = await lentToken(session.serverUrl, session.key);
  return { ...contextOf(session), ...(token && { token }) };
}

/**
 * Whether the account of this moment is still the one that is signed in. Work that has waited asks before it goes on:
 * what one user allowed must not reach the next one's token or settings.
 */
export function whileSignedIn(): () => boolean {
  const { account } = extensionsState();
  return () => extensionsState().account === account;
}

let admin: { account: string | null; isAdmin: boolean } = { account: null, isAdmin: false };

/** Finds out whether the user is an administrator. */
export async function refreshAccountFacts(): Promise<void> {
  const { session } = useSessionStore.getState();
  if (!session) return;
  try {
    const isAdmin = await isAdministrator(getApi(session.serverUrl, session.key));
    admin = { account: accountKey(session), isAdmin };
  } catch {}
}

function currentFacts(): AccountFacts | null {
  const account = currentAccount();
  if (!account) return null;
  return { ...account, isAdmin: admin.isAdmin && admin.account === accountKey(account) };
}

/** What stands in the places of an extension's templates: as it is now, or in the `state` that a page shows. */
export function templateContext(
  { manifest }: Pick<InstalledExtension, 'manifest'>,
  extra: TemplateScopes = {},
  state = extensionsState(),
): TemplateScopes {
  const facts = currentFacts();
  const secret = (key: string) => readSecret(manifest.id, key, state.account);
  return { ...extra, settings: effectiveValues(manifest, state, facts, secret), jellyfin: facts ?? {} };
}

/** Where an item lies on the server. */
export type ItemFacts = { libraryName?: string; path?: string };

/** An item as an extension sees it: its file path only with the user's leave. */
export const itemContext = (
  ext: InstalledExtension,
  { Id, Name, Type, MediaType, ServerId, Path }: BaseItemDto,
  facts: ItemFacts = {},
): Record<string, string> => ({
  id: Id ?? '',
  name: Name ?? '',
  type: Type ?? '',
  mediaType: MediaType ?? '',
  serverId: ServerId ?? '',
  libraryName: facts.libraryName ?? '',
  ...(hasGrant(ext, 'itemPath') && { path: Path ?? facts.path ?? '' }),
});

/** A request of the extension for the account that is signed in at this moment. */
export async function requestFor(
  ext: InstalledExtension,
  template: RequestTemplate,
  scopes: TemplateScopes,
): Promise<ExtensionHttpRequest> {
  const { manifest, grants } = ext;
  return buildRequest(manifest, template, scopes, grants, await accountFor(ext));
}

/** The headers alone, for what a player loads by itself. */
export const headersFor = async (
  ext: InstalledExtension,
  scopes: TemplateScopes,
): Promise<Record<string, string>> => buildHeaders(ext.manifest, scopes, ext.grants, await accountFor(ext));

export const extensionRequest = async (
  ext: InstalledExtension,
  template: RequestTemplate,
  scopes: TemplateScopes,
  limitMs?: number,
): Promise<unknown> => send(await requestFor(ext, template, scopes), limitMs);

/** The choices that an extension offers for a setting or a question. */
export const fetchOptions = async (
  ext: InstalledExtension,
  path: string,
  scopes: TemplateScopes,
): Promise<Option[]> =>
  parseOptions(await extensionRequest(ext, { method: 'GET', path }, scopes, FEED_TIMEOUT_MS));
