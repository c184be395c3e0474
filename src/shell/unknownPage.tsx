import { goHome } from '@/navigation/goTo';
import { TvLonePage } from '@/tvfocus/page';
import { EmptyState } from '@/ui/states';

/** For addresses that lead nowhere. */
export function UnknownPage() {
  return (
    <TvLonePage>
      <EmptyState
        icon="exclamationmark.triangle"
        title="There is no such page"
        message="The address leads nowhere in this app."
        action={{ title: 'Go to Home', onPress: goHome }}
      />
    </TvLonePage>
  );
}
