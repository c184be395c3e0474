import { Stack } from 'expo-router';
import { Text } from 'react-native';
import { backToTabs } from '@/navigation/goTo';
import { useHeaderEnd } from '@/navigation/screenOptions';
import { isTV } from '@/theme/flags';
import { font } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { radius, type } from '@/theme/tokens';
import { TvPage } from '@/tvfocus/page';
import { Touchable } from '@/ui/touchable';

const headerRight = () => <CancelButton />;

function EntryStack({ isModal = false }: { isModal?: boolean }) {
  const { c } = useTheme();
  return (
    <Stack
      screenOptions={{
        title: '',
        headerShown: !isTV,
        headerTransparent: true,
        headerTintColor: c.accent,
        headerBackButtonDisplayMode: 'minimal',
        headerRight: isModal ? headerRight : undefined,
        contentStyle: { backgroundColor: c.bg },
        ...(isTV && { animation: 'none' }),
      }}
      screenLayout={
        isTV ? ({ navigation, children }) => <TvPage navigation={navigation}>{children}</TvPage> : undefined
      }
    />
  );
}

function CancelButton() {
  const { c } = useTheme();
  return (
    <Touchable
      hitSlop={12}
      radius={radius.sm}
      onPress={backToTabs}
      accessibilityRole="button"
      accessibilityLabel="Cancel"
      containerStyle={useHeaderEnd()}
    >
      <Text style={[font(type.body), { color: c.accent }]}>Cancel</Text>
    </Touchable>
  );
}

export const SignInLayout = () => <EntryStack />;
export const AddAccountLayout = () => <EntryStack isModal />;
