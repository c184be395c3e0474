import { lazy, Suspense } from 'react';
import { View } from 'react-native';
import { mediaColors } from '@/theme/tokens';
import { loadPlayer } from './load';

/** The screen and all that plays come with the first title. */
const PlayerScreen = lazy(async () => ({ default: (await loadPlayer()).PlayerScreen }));

export function PlayerRoute() {
  return (
    <Suspense fallback={<View style={{ flex: 1, backgroundColor: mediaColors.black }} />}>
      <PlayerScreen />
    </Suspense>
  );
}
