import { getApi } from '@/accounts/client';
import { useSessionStore } from '@/accounts/session';
import { getViews } from '@/api/browse';
import { inTime } from '@/basics/wait';
import { fetchOptions, refreshAccountFacts, templateContext, whileSignedIn } from '../context';
import type { Option } from '../format/calls';
import type { InstalledExtension, SettingValue } from '../records';
import { FEED_TIMEOUT_MS } from '../requests';
import { setAuto } from '../store';

const fold = (text: string) => text.toLowerCase();

async function libraryNames(isWanted: boolean): Promise<string[]> {
  const { session } = useSessionStore.getState();
  if (!session || !isWanted) return [];
  const views = await getViews(getApi(session.serverUrl, session.key), session.userId).catch(() => []);
  return views.map(({ Name }) => fold(Name ?? ''));
}

/** Loads the choices of an extension's settings, and chooses what goes by the name of one of the user's libraries. */
export async function prefill(ext: InstalledExtension): Promise<void> {
  const isSame = whileSignedIn();
  const wanted = (ext.manifest.contributes.settings ?? []).flatMap((setting) =>
    setting.type === 'choice' && setting.optionsSource ? { ...setting, source: setting.optionsSource } : [],
  );
  // The user waits for the extension to be added: it does without what the server doesn't tell in time.
  const [libraries] = await Promise.all([
    inTime(libraryNames(wanted.some(({ matchLibrary }) => matchLibrary)), FEED_TIMEOUT_MS, []),
    inTime(refreshAccountFacts(), FEED_TIMEOUT_MS, undefined),
  ]);
  if (!wanted.length || !isSame()) return;
  const scopes = templateContext(ext);
  const lists: Record<string, Option[]> = {};
  const found: Record<string, SettingValue> = {};
  await Promise.all(
    wanted.map(async ({ key, source, matchLibrary }) => {
      const options = await fetchOptions(ext, source, scopes).catch(() => null);
      if (!options) return;
      lists[key] = options;
      const match =
        matchLibrary &&
        options.find(({ value, label }) => [value, label].some((text) => libraries.includes(fold(text))));
      if (match) found[key] = match.value;
    }),
  );
  if (isSame()) setAuto(ext.manifest.id, found, lists);
}
