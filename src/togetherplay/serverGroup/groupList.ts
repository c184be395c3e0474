import type { ApiClient } from '@/accounts/client';
import { describeError } from '@/accounts/errors';
import { getGroups } from '@/api/syncPlay';
import { createGate } from '@/net/gates';
import { groupView, withUserJoined, withUserLeft } from '@/together/serverGroups';
import { setSyncPlayView, togetherState } from '@/together/store';
import { toast } from '@/ui/toast';

// Which groups there are, and who is in this device's own.

const looks = createGate();

export async function fetchGroups(api: ApiClient): Promise<void> {
  const look = looks.begin();
  setSyncPlayView({ loading: true });
  try {
    const groups = (await getGroups(api)).flatMap((info) => groupView(info) ?? []);
    if (looks.current(look)) setSyncPlayView({ groups, loading: false, error: null });
  } catch (failure) {
    if (looks.current(look)) setSyncPlayView({ loading: false, error: describeError(failure).title });
  }
}

/** `name`: of the person, where the server tells one. */
export function peopleChanged(change: 'joined' | 'left', name: unknown): void {
  const known = typeof name === 'string' && name ? name : null;
  toast(`${known ?? 'Someone'} ${change} the group`, { icon: 'person.2.fill' });
  const { group } = togetherState().syncplay;
  if (group)
    setSyncPlayView({ group: change === 'joined' ? withUserJoined(group, known) : withUserLeft(group) });
}
