import { lazy, Suspense, useEffect, useRef, useState } from 'react';
import { View } from 'react-native';
import { videoPlayback } from '@/playback/players';
import { mediaColors } from '@/theme/tokens';
import { loadedPlayer, loadPlayer } from './load';

/** The screen and all that plays come with the first title. */
const LatePlayerScreen = lazy(async () => ({ default: (await loadPlayer()).PlayerScreen }));

export function PlayerRoute() {
  // Once fetched it is drawn at once: React lets whatever is lazy wait, a browser for 0.3 s.
  const [PlayerScreen] = useState(() => loadedPlayer()?.PlayerScreen ?? LatePlayerScreen);
  const isThere = useRef(false);
  // Whoever leaves before the screen is there wants nothing to play on unseen.
  useEffect(
    () => () => {
      if (!isThere.current) void videoPlayback().stop();
    },
    [],
  );
  return (
    <Suspense fallback={<View style={{ flex: 1, backgroundColor: mediaColors.black }} />}>
      <PlayerScreen />
      <Shown
        tell={() => {
          isThere.current = true;
        }}
      />
    </Suspense>
  );
}

/** Comes with what stands beside it. */
function Shown({ tell }: { tell(): void }) {
  useEffect(tell, [tell]);
  return null;
}
