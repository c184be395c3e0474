import { Text } from 'react-native';
import { getItem } from '@/api/browse';
import { playContext } from '@/playback/context';
import { activePlayback, player } from '@/playback/player';
import type { PlayRequest } from '@/playback/players';
import { playerState } from '@/playback/store';
import { nearby, syncPlay } from '@/together/controllers';
import { togetherState, useTogetherStore } from '@/together/store';

/** What browser tests and the console do with groups, on every page that is opened after this one. */
const handle = {
  syncPlay: syncPlay(),
  nearby: nearby(),
  state: togetherState,
  player: playerState,
  seek: activePlayback.seekTo,
  next: activePlayback.next,
  async play(id: string, more?: Partial<PlayRequest>) {
    const { api, scope } = playContext();
    player.play({ item: await getItem(api, scope.userId, id), ...more });
  },
};
export type TogetherHandle = typeof handle;
Object.assign(globalThis, { together: handle });

/** The group as the app knows it. */
export default function TogetherBench() {
  const { mode, syncplay, waiting, sync } = useTogetherStore();
  return <Text>{JSON.stringify({ mode, ...syncplay.group, waiting, sync })}</Text>;
}
