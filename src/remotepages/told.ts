import type { PlayerStateInfo, SessionInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useState } from 'react';
import { progressAt } from '@/remote/controls';

/** A player may take this long to do what it was told and to say so. */
const TRUSTED_MS = 2000;

type Told = { at: number; itemId: string | null | undefined; state: PlayerStateInfo };
/** `since`: when the player was so. */
type Shown = { player: SessionInfoDto; since: number };

/**
 * The player as it is once it has done what it was told: a button then answers at once, and three steps of half a minute
 * are a minute and a half. What the server says was fetched at `fetchedAt`.
 */
export function useTold(session: SessionInfoDto, fetchedAt: number) {
  const [told, setTold] = useState<Told | null>(null);
  const [left, setLeft] = useState<(Shown & { at: number }) | null>(null);
  const itemId = session.NowPlayingItem?.Id;
  const isTrusted = (order: { at: number } | null) => order !== null && fetchedAt < order.at + TRUSTED_MS;
  const counts = told !== null && told.itemId === itemId && isTrusted(told);
  const current: Shown = counts
    ? { player: { ...session, PlayState: told.state }, since: told.at }
    : { player: session, since: fetchedAt };
  const { player, since } = left !== null && isTrusted(left) ? between(left, current) : current;

  const tell = async (order: Promise<boolean>, change: PlayerStateInfo) => {
    const at = Date.now();
    const { positionTicks: PositionTicks } = progressAt(player, since, at);
    const now = { at, itemId, state: { ...player.PlayState, PositionTicks, ...change } };
    setTold(now);
    if (!(await order)) setTold((latest) => (latest === now ? null : latest));
  };
  /** It was told to go to another title. */
  const leave = () => setLeft({ at: Date.now(), player, since });
  return { player, since, tell, leave };
}

/**
 * Between two titles a player has none, and of the new one it doesn't know at once what follows: the buttons stay where they
 * are, for whoever wants to go further.
 */
const between = (left: Shown, { player, since }: Shown): Shown =>
  player.NowPlayingItem
    ? { player: { ...player, NowPlayingQueue: left.player.NowPlayingQueue }, since }
    : left;

export type ToldPlayer = ReturnType<typeof useTold>;
