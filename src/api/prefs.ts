import type { DisplayPreferencesDto } from '@jellyfin/sdk/lib/generated-client/models';
import axios from 'axios';
import { type ApiClient, pathId, type Query } from '@/accounts/client';
import { unreadableError } from '@/accounts/errors';
import { isObject } from '@/basics/guards';
import { wait } from '@/basics/wait';

// The server keeps texts of the app's own among a user's display preferences.

export type CustomPrefs = Record<string, string | null>;

const prefsPath = (id: string) => `/DisplayPreferences/${pathId(id)}`;

/** Without its texts it isn't the server's record: taken for an empty one, it would cost the user all of them. */
async function readRecord(api: ApiClient, path: string, query: Query): Promise<DisplayPreferencesDto> {
  const record = await api.get<DisplayPreferencesDto | null>(path, query);
  if (!isObject(record?.CustomPrefs)) throw unreadableError();
  return record;
}

export async function getCustomPrefs(
  api: ApiClient,
  userId: string,
  displayPreferencesId: string,
  client: string,
): Promise<CustomPrefs> {
  const record = await readRecord(api, prefsPath(displayPreferencesId), { userId, client });
  return { ...record.CustomPrefs };
}

const REPEAT_AFTER_MS = 2000;

const isRefusal = (failure: unknown) => {
  const status = axios.isAxiosError(failure) && failure.response?.status;
  return !!status && status < 500;
};

/**
 * The server replaces the whole record, so callers write one at a time. Given back as it came, a record isn't written.
 * After a failure `update` is asked once more.
 */
export async function setCustomPrefs(
  api: ApiClient,
  userId: string,
  displayPreferencesId: string,
  client: string,
  update: (prefs: CustomPrefs) => CustomPrefs,
): Promise<void> {
  const path = prefsPath(displayPreferencesId);
  const query = { userId, client };
  const read = () => readRecord(api, path, query);
  const write = (record: DisplayPreferencesDto, CustomPrefs: CustomPrefs) =>
    api.change('post', path, query, { ...record, Client: client, CustomPrefs });

  const record = await read();
  const found = { ...record.CustomPrefs };
  const wanted = update(found);
  if (wanted === found) return;
  try {
    await write(record, wanted);
  } catch (failure) {
    if (isRefusal(failure)) throw failure;
    await wait(REPEAT_AFTER_MS);
    // The server takes all texts away before it writes the new ones, and may have failed in between.
    const now = await read();
    await write(now, update({ ...record.CustomPrefs, ...now.CustomPrefs }));
  }
}
