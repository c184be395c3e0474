import type { ApiClient } from '@/accounts/client';
import { describeError } from '@/accounts/errors';
import { leadsOn } from '@/api/filmPlaces';
import { getItemsByIds, orderByIds } from '@/api/lists';
import { diag } from '@/basics/diag';
import { createGate } from '@/net/gates';
import { player, queueHere } from '@/playback/player';
import { playerState } from '@/playback/store';
import type { PlayOrder } from '@/remote/messages';
import { type PlayPlan, playPlan } from '@/remote/playPlan';
import { closeSheets } from '@/ui/sheet';
import { toast, toastWarning } from '@/ui/toast';

/** Of several orders to play only the last one counts. */
const orders = createGate();

/** What is still being looked up for an order won't play. */
export const dropOrders = (): void => orders.cancel();

/** Plays what another device has picked, as if it had been picked here. */
export async function playOrdered(
  order: PlayOrder,
  { api, userId }: { api: ApiClient; userId: string },
): Promise<void> {
  const turn = orders.begin();
  try {
    const items = orderByIds(await getItemsByIds(api, userId, order.itemIds), order.itemIds);
    if (!orders.current(turn)) return;
    const plan = playPlan(order, items, playerState().now?.kind ?? null);
    if (plan.kind === 'none') diag('remote', 'play-empty', { items: order.itemIds.length });
    else carryOut(plan);
  } catch (failure) {
    if (orders.current(turn)) toastWarning(describeError(failure).title);
  }
}

function carryOut(plan: Exclude<PlayPlan, { kind: 'none' }>): void {
  switch (plan.kind) {
    case 'audio': {
      const { item, list, index, shuffle, startPositionTicks } = plan;
      player.play({ item, ...(list && { list, index }), shuffle, startPositionTicks });
      return;
    }
    case 'video': {
      closeSheets();
      const { item, queue, startPositionTicks: ticks } = plan;
      player.play({ item, queue, startPositionTicks: leadsOn(item, ticks) ? undefined : ticks });
      return;
    }
    case 'queue':
      queueHere(plan.items, plan.how === 'next' ? 'next' : 'end');
      return;
    case 'mix':
      player.instantMix(plan.item);
      return;
    case 'refuse':
      toast(plan.text, { icon: 'tv' });
  }
}
