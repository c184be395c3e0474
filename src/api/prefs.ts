import type { DisplayPreferencesDto } from '@jellyfin/sdk/lib/generated-client/models';
import { type ApiClient, pathId } from '@/accounts/client';

// The server keeps texts of the app's own among a user's display preferences.

export type CustomPrefs = Record<string, string | null>;

const prefsPath = (id: string) => `/DisplayPreferences/${pathId(id)}`;

export async function getCustomPrefs(
  api: ApiClient,
  userId: string,
  displayPreferencesId: string,
  client: string,
): Promise<CustomPrefs> {
  const record = await api.get<DisplayPreferencesDto>(prefsPath(displayPreferencesId), { userId, client });
  return { ...record.CustomPrefs };
}

/** The server replaces the whole record, so callers write one at a time. */
export async function setCustomPrefs(
  api: ApiClient,
  userId: string,
  displayPreferencesId: string,
  client: string,
  update: (prefs: CustomPrefs) => CustomPrefs,
): Promise<void> {
  const path = prefsPath(displayPreferencesId);
  const record = await api.get<DisplayPreferencesDto>(path, { userId, client });
  const CustomPrefs = update({ ...record.CustomPrefs });
  await api.post(path, { ...record, Client: client, CustomPrefs }, { userId, client });
}
