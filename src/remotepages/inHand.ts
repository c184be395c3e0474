import type { SessionInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useState } from 'react';

type Hand = { id?: string | null; held?: SessionInfoDto };

/**
 * Which player the remote controls: the one it was opened for, else the first. From then on it stays in the hand, also when
 * it drops out: the next press would otherwise reach a device that nobody chose. `isFresh`: the list is none of an earlier
 * visit.
 */
export function useInHand(
  sessions: readonly SessionInfoDto[],
  initialId: string | undefined,
  isFresh: boolean,
) {
  const [{ id, held }, take] = useState<Hand>({ id: initialId });
  const chosen = sessions.find(({ Id }) => Id === id) ?? (held ? undefined : sessions[0]);
  if (isFresh && chosen && !held) take({ id: chosen.Id, held: chosen });
  const choose = (sessionId: string) =>
    take({ id: sessionId, held: sessions.find(({ Id }) => Id === sessionId) });
  return { chosen, gone: chosen ? undefined : held, choose };
}
