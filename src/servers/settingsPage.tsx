import { Stack } from 'expo-router';
import type { ReactNode, Ref } from 'react';
import { type ScrollView, Text, View } from 'react-native';
import { useTabBottomPadding } from '@/browse/tabBar';
import { isTV } from '@/theme/flags';
import { font } from '@/theme/text';
import { useStyles, useTheme } from '@/theme/theme';
import { type } from '@/theme/tokens';
import { isTvModern } from '@/theme/tvLook';
import { TvScrollView } from '@/tvfocus/scroll';
import { makeSettingsStyles } from '@/ui/settingsStyles';
import { TvPageTitle } from '@/ui/tvPageFrame';

/** A page of settings groups under its title. */
export function SettingsPage({
  title,
  children,
  ref,
}: {
  title: string;
  children: ReactNode;
  /** What scrolls. */
  ref?: Ref<ScrollView>;
}) {
  const { c } = useTheme();
  const styles = useStyles(makeSettingsStyles);
  const bottom = useTabBottomPadding();
  return (
    <>
      <Stack.Screen
        options={{
          title,
          ...(!isTV && { headerStyle: { backgroundColor: c.bgGrouped }, contentStyle: styles.page }),
        }}
      />
      <TvScrollView
        ref={ref}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[styles.content, { paddingBottom: bottom }]}
      >
        {isTvModern && <TvPageTitle title={title} />}
        <View style={styles.inner}>
          {isTV && !isTvModern && <ClassicTvTitle title={title} />}
          {children}
        </View>
      </TvScrollView>
    </>
  );
}

/** A TV has no header above the page. */
export function ClassicTvTitle({ title }: { title: string }) {
  const { c } = useTheme();
  return (
    <Text accessibilityRole="header" numberOfLines={1} style={[font(type.title1), { color: c.text }]}>
      {title}
    </Text>
  );
}
