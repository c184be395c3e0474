import { useNavigation } from 'expo-router';
import type { ReactNode } from 'react';
import { View } from 'react-native';
import { isTV } from '@/theme/flags';
import { useStyles } from '@/theme/theme';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvPage } from '@/tvfocus/page';
import { TvScrollView } from '@/tvfocus/scroll';
import { ModalHeader, type ModalHeaderProps } from '@/ui/modalHeader';
import { makeSettingsStyles } from '@/ui/settingsStyles';

/** Groups of rows on a page that lies over the tabs. */
export function ModalPage({ children, ...header }: ModalHeaderProps & { children: ReactNode }) {
  const styles = useStyles(makeSettingsStyles);
  const navigation = useNavigation();
  const page = (
    <View style={[styles.flex, styles.page]}>
      <ModalHeader {...header} />
      <TvScrollView
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[styles.content, isTvModern && { paddingTop: u(28) }]}
      >
        <View style={styles.inner}>{children}</View>
      </TvScrollView>
    </View>
  );
  return isTV ? <TvPage navigation={navigation}>{page}</TvPage> : page;
}
