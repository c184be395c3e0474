import { useLocalSearchParams } from 'expo-router';
import { RemoteScreen } from './remoteScreen';

export function RemoteRoute() {
  const { session } = useLocalSearchParams<{ session?: string }>();
  return <RemoteScreen initialSessionId={session} />;
}
