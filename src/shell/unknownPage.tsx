import { useNavigation } from 'expo-router';
import { goHome } from '@/navigation/goTo';
import { isTV } from '@/theme/flags';
import { TvPage } from '@/tvfocus/page';
import { EmptyState } from '@/ui/states';

/** For addresses that lead nowhere. */
export function UnknownPage() {
  const navigation = useNavigation();
  const page = (
    <EmptyState
      icon="exclamationmark.triangle"
      title="There is no such page"
      message="The address leads nowhere in this app."
      action={{ title: 'Go to Home', onPress: goHome }}
    />
  );
  return isTV ? <TvPage navigation={navigation}>{page}</TvPage> : page;
}
