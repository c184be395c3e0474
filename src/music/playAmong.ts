import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useEffect, useRef, useState } from 'react';
import { player } from '@/playback/player';

/**
 * Plays a song of a list, and then those that follow it there. The answer is always the same function: a long list
 * that grows draws none of its rows anew.
 */
export function usePlayAmong(songs: readonly BaseItemDto[], context?: BaseItemDto) {
  const latest = useRef({ songs, context });
  useEffect(() => {
    latest.current = { songs, context };
  });
  const [play] = useState(() => (item: BaseItemDto) => {
    const { songs: list, context } = latest.current;
    player.play({ item, list: [...list], index: list.findIndex(({ Id }) => Id === item.Id), context });
  });
  return play;
}
