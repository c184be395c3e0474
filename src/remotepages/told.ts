import type { PlayerStateInfo, SessionInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useState } from 'react';
import { progressAt } from '@/remote/controls';

/** A player may take this long to do what it was told and to say so. */
const TRUSTED_MS = 2000;

type Told = { at: number; itemId: string | null | undefined; state: PlayerStateInfo };

/**
 * The player as it is once it has done what it was told: a button then answers at once, and three steps of half a minute
 * are a minute and a half. `since`: when that was so; what the server says was fetched at `fetchedAt`.
 */
export function useTold(session: SessionInfoDto, fetchedAt: number) {
  const [told, setTold] = useState<Told | null>(null);
  const itemId = session.NowPlayingItem?.Id;
  const counts = told !== null && told.itemId === itemId && fetchedAt < told.at + TRUSTED_MS;
  const player = counts ? { ...session, PlayState: told.state } : session;
  const since = counts ? told.at : fetchedAt;

  const tell = async (order: Promise<boolean>, change: PlayerStateInfo) => {
    const at = Date.now();
    const { positionTicks: PositionTicks } = progressAt(player, since, at);
    const now = { at, itemId, state: { ...player.PlayState, PositionTicks, ...change } };
    setTold(now);
    if (!(await order)) setTold((latest) => (latest === now ? null : latest));
  };
  return { player, since, tell };
}

export type ToldPlayer = ReturnType<typeof useTold>;
