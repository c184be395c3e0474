import { syncPlay } from '@/together/controllers';
import { togetherState } from '@/together/store';

/** Who isn't let in may have pressed on a group that is over: then it shows no longer. */
export async function joinGroup(id: string): Promise<void> {
  await syncPlay().join(id);
  if (!togetherState().syncplay.group) await syncPlay().refreshGroups();
}
