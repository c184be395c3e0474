import { getApi } from '@/accounts/client';
import { useSessionStore } from '@/accounts/session';
import { fetchMe } from '@/api/rights';

/** The name, the picture and the rights may have been changed on the server. */
export async function renewAccount(): Promise<void> {
  const { session } = useSessionStore.getState();
  if (!session) return;
  const user = await fetchMe(getApi(session.serverUrl, session.key), session).catch(() => null);
  const { session: now, updateUser } = useSessionStore.getState();
  if (!user?.Name || now?.key !== session.key) return;
  const patch = { userName: user.Name, userImageTag: user.PrimaryImageTag || null };
  if (patch.userName !== now.userName || patch.userImageTag !== now.userImageTag) updateUser(patch);
}
