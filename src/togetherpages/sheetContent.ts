/*
 * Decides which title and sections the sheet shows for the given facts. A server group comes
 * first, then a nearby room, and without either the lobby or the question of who can join. The
 * sections themselves come from the builders of each case, and nothing is kept between calls.
 */
import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { isAudioItem } from '@/api/itemTypes';
import { pastLobby, type TogetherState } from '@/together/store';
import type { Section } from './content';
import type { Facts } from './facts';
import { groupSections } from './group';
import { lobbySections } from './lobby';
import { roomSections } from './nearbySections';
import { whoSections } from './who';

/** A session is being joined, goes on or has just ended nearby. */
const isInRoom = ({ mode, phase }: TogetherState) =>
  mode === 'nearby' && phase.name !== 'browsing' && phase.name !== 'idle';

/**
 * Nearby mode alone does not leave the lobby: while the phase is 'browsing' or 'idle' this is
 * still true.
 */
export const isInLobby = (st: TogetherState): boolean => !st.syncplay.group && !isInRoom(st);

/** What the sheet shows, and all that can be done there now. */
export function sheetContent(facts: Facts): { title: string; sections: Section[] } {
  const { st, item, step } = facts;
  const { group } = st.syncplay;
  if (group) return { title: group.name, sections: groupSections(facts, group) };
  if (isInRoom(st))
    return { title: st.item?.album || st.item?.name || 'Together', sections: roomSections(facts) };
  // The step counts only here, so one left at 'who' cannot cover a session that has opened
  // meanwhile.
  const sections = step.name === 'who' ? whoSections(facts, step) : lobbySections(facts);
  return { title: sheetTitle(st, item), sections };
}

function sheetTitle(st: TogetherState, item: BaseItemDto | null): string {
  const { where } = st.sheet;
  // Tested before the item, so a song at hand does not change the title of the hub.
  if (where === 'hub' && !pastLobby(st)) return 'Together';
  const hearsMusic = st.kind === 'audio' && st.mode !== 'none' && !isInLobby(st);
  const isMusic = where === 'music' || (item !== null && isAudioItem(item)) || hearsMusic;
  return isMusic ? 'Listen together' : 'Watch together';
}
