import { getApi } from '@/accounts/client';
import { useSessionStore } from '@/accounts/session';
import { getCurrentUser } from '@/api/server';

/** The name and the picture may have been changed on the server. */
export async function renewAccount(): Promise<void> {
  const { session } = useSessionStore.getState();
  if (!session) return;
  const user = await getCurrentUser(getApi(session.serverUrl, session.key)).catch(() => null);
  const { session: now, updateUser } = useSessionStore.getState();
  if (!user?.Name || now?.key !== session.key) return;
  const patch = { userName: user.Name, userImageTag: user.PrimaryImageTag || null };
  if (patch.userName !== now.userName || patch.userImageTag !== now.userImageTag) updateUser(patch);
}
