import { useNavigation } from 'expo-router';
import { useState } from 'react';
import { ScrollView, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { usePageParams } from '@/navigation/params';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { darkTheme, lightTheme, ThemeContext, useTheme } from '@/theme/theme';
import { spacing } from '@/theme/tokens';
import { isTvModern } from '@/theme/tvLook';
import { TvPage } from '@/tvfocus/page';
import { TvScrollView } from '@/tvfocus/scroll';
import { Button } from '@/ui/button';
import { TvButton, TvTab } from '@/ui/tvButtons';
import { TvToolbarRow } from '@/ui/tvPageFrame';
import { groups } from './groups';

/** Every control in every state, by group: how a designer looks at the app. */
export default function Gallery() {
  const navigation = useNavigation();
  const appTheme = useTheme();
  const [flipped, setFlipped] = useState(false);
  const other = appTheme.scheme === 'dark' ? lightTheme : darkTheme;
  const frame = <Frame onFlip={() => setFlipped(!flipped)} />;
  return (
    <ThemeContext value={flipped ? other : appTheme}>
      {isTV ? <TvPage navigation={navigation}>{frame}</TvPage> : frame}
    </ThemeContext>
  );
}

function Frame({ onFlip }: { onFlip: () => void }) {
  const { c, scheme } = useTheme();
  const { gutter } = useLayout();
  const safe = useSafeAreaInsets();
  const asked = usePageParams<{ group?: string }>().group;
  const [name, setName] = useState(asked ?? groups[0]?.name);
  const shown = groups.find((group) => group.name === name) ?? groups[0];
  const names = groups.map((group) => group.name);
  return (
    <View style={{ flex: 1, backgroundColor: c.bg, paddingTop: safe.top }}>
      {isTV ? (
        <View style={{ marginHorizontal: gutter, marginBottom: spacing.lg }}>
          {isTvModern ? (
            <TvToolbarRow inset={gutter} tabs>
              {names.map((label) => (
                <TvTab
                  key={label}
                  label={label}
                  selected={label === shown?.name}
                  onPress={() => setName(label)}
                />
              ))}
            </TvToolbarRow>
          ) : (
            <View style={{ flexDirection: 'row', flexWrap: 'wrap', gap: spacing.md }}>
              {names.map((label) => (
                <TvButton
                  key={label}
                  label={label}
                  active={label === shown?.name}
                  onPress={() => setName(label)}
                />
              ))}
            </View>
          )}
        </View>
      ) : (
        <ScrollView
          horizontal
          showsHorizontalScrollIndicator={false}
          style={{ flexGrow: 0, flexShrink: 0 }}
          contentContainerStyle={{ gap: spacing.sm, padding: gutter, paddingVertical: spacing.md }}
        >
          <Button variant="smallTonal" title={scheme === 'dark' ? 'Light' : 'Dark'} onPress={onFlip} />
          {names.map((label) => (
            <Button
              key={label}
              variant={label === shown?.name ? 'small' : 'smallTonal'}
              title={label}
              onPress={() => setName(label)}
            />
          ))}
        </ScrollView>
      )}
      {shown?.fills ? (
        <shown.Group />
      ) : (
        <TvScrollView
          key={shown?.name}
          contentContainerStyle={{ padding: gutter, paddingBottom: gutter + safe.bottom }}
        >
          {shown && <shown.Group />}
        </TvScrollView>
      )}
    </View>
  );
}
