import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { isAudioItem, VIDEO_TYPES } from '@/api/itemTypes';
import { audioState } from '@/audio/store';
import { playHere } from '@/playback/player';
import { playerState } from '@/playback/store';
import { nearby, syncPlay } from '@/together/controllers';
import { closeTogetherSheet, type SheetPlace, togetherState } from '@/together/store';

/** What a new session begins with. Music without an item is what plays now; no target at all is an empty session. */
export type SessionTarget = { kind: 'video' | 'audio'; item: BaseItemDto | null };
export type Who = 'nearby' | 'server';
export type Findable = 'anyone' | 'code';

export function targetFor(item: BaseItemDto | null, where: SheetPlace): SessionTarget | null {
  if (where === 'music') return { kind: 'audio', item: null };
  if (!item) return null;
  if (VIDEO_TYPES.includes(item.Type)) return { kind: 'video', item };
  return isAudioItem(item) ? { kind: 'audio', item } : null;
}

/** Then the session takes it as it is, and nothing starts anew. */
function playsNow(target: SessionTarget | null, where: SheetPlace): boolean {
  const { now } = playerState();
  if (!target || now?.kind !== target.kind) return false;
  const id = target.item?.Id;
  if (now.item.Id === id) return true;
  return target.kind === 'audio' ? !id || audioState().queue.source?.id === id : where === 'player';
}

export async function startSession(
  target: SessionTarget | null,
  who: Who,
  findable: Findable,
  where: SheetPlace,
): Promise<void> {
  const adopt = playsNow(target, where);
  const item = target?.item ?? null;
  if (who === 'nearby') {
    const { seq } = togetherState().sheet;
    await nearby().setFindable(findable);
    if (!(await nearby().openRoom({ adopt }))) return;
    // The first guest may have asked by now, and the host looks at who it is.
    if (togetherState().sheet.seq === seq) closeTogetherSheet();
    if (item && !adopt) playHere({ item, ...(!isAudioItem(item) && { autoplay: false }) });
    return;
  }
  closeTogetherSheet();
  await nearby().stopAll();
  if (adopt && target?.kind === 'audio') await syncPlay().createForAudio();
  else await syncPlay().create(adopt ? (playerState().now?.item ?? null) : item);
}
