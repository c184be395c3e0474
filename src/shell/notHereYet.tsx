import { goHome } from '@/navigation/goTo';
import { EmptyState } from '@/ui/states';

/** Stands at the address of a page that is still to be built. */
export function NotHereYet() {
  return (
    <EmptyState
      icon="clock"
      title="Not here yet"
      message="This page is still to come."
      action={{ title: 'Go to Home', onPress: goHome }}
    />
  );
}
