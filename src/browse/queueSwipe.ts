import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { AccessibilityActionInfo } from 'react-native';
import { isAudioItem } from '@/api/itemTypes';
import { player } from '@/playback/player';
import { useTheme } from '@/theme/theme';
import type { SwipeAction } from './swipeRow';

/** Which queue actions a row offers. */
export type QueueMode = 'both' | 'add';

const PLAY_NEXT_ACTION = 'playNext';
const ADD_TO_QUEUE_ACTION = 'addToQueue';

export const canQueue = (item: BaseItemDto): boolean =>
  !!item.Id && item.Type !== 'Playlist' && isAudioItem(item);

/** What a swipe does, for those who can't swipe. */
export function queueAccessibilityActions(mode: QueueMode): AccessibilityActionInfo[] {
  const add = { name: ADD_TO_QUEUE_ACTION, label: 'Add to queue' };
  return mode === 'both' ? [{ name: PLAY_NEXT_ACTION, label: 'Play next' }, add] : [add];
}

export function useQueueSwipe() {
  const { c } = useTheme();
  return {
    playNext: (item: BaseItemDto): SwipeAction => ({
      label: 'Play next',
      icon: 'text.line.first.and.arrowtriangle.forward',
      color: c.accent,
      textColor: c.onAccent,
      run: () => player.playNext(item),
    }),
    addToQueue: (item: BaseItemDto): SwipeAction => ({
      label: 'Add to queue',
      icon: 'text.append',
      color: c.surface3,
      textColor: c.text,
      run: () => player.addToQueue(item),
    }),
    /** Did it know the action? */
    runAccessibility(name: string, item: BaseItemDto): boolean {
      if (name === PLAY_NEXT_ACTION) player.playNext(item);
      else if (name === ADD_TO_QUEUE_ACTION) player.addToQueue(item);
      else return false;
      return true;
    },
  };
}
