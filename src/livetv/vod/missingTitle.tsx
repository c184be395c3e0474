import { Stack } from 'expo-router';
import { ActivityIndicator, View } from 'react-native';
import type { VodKind } from '@/iptv/vod/records';
import { useTheme } from '@/theme/theme';
import { EmptyState } from '@/ui/states';
import { KIND } from './texts';

type MissingTitleProps = {
  kind: VodKind;
  /** Why there is no page; null while it is still looked for. */
  problem: string | null;
  onRetry?(): void;
};

/** In the place of a title's page. */
export function MissingTitle({ kind, problem, onRetry }: MissingTitleProps) {
  const { c } = useTheme();
  return (
    <>
      <Stack.Screen options={{ title: '' }} />
      {problem ? (
        <EmptyState
          icon={KIND[kind].icon}
          title={problem}
          action={onRetry && { title: 'Try again', onPress: onRetry }}
        />
      ) : (
        <View style={{ flex: 1, justifyContent: 'center' }}>
          <ActivityIndicator size="large" color={c.text2} />
        </View>
      )}
    </>
  );
}
