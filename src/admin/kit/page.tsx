import { Stack } from 'expo-router';
import type { ReactNode } from 'react';
import { View } from 'react-native';
import { queryClient } from '@/api/cache';
import { useTabBottomPadding } from '@/browse/tabBar';
import { RefreshControl } from '@/platform/refreshControl';
import { ClassicTvTitle } from '@/servers/settingsPage';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { useStyles, useTheme } from '@/theme/theme';
import { isTvModern } from '@/theme/tvLook';
import { TvScrollView } from '@/tvfocus/scroll';
import { usePullRefresh } from '@/ui/refresh';
import { makeSettingsStyles } from '@/ui/settingsStyles';
import { LoadingState } from '@/ui/skeletons';
import { EmptyState, ErrorState } from '@/ui/states';
import { TvPageTitle } from '@/ui/tvPageFrame';
import { type AdminAccessState, type AdminTarget, useAdminAccess } from '../useAdminAccess';

function AdminHeader({ title }: { title: string }) {
  const { c } = useTheme();
  const { page } = useStyles(makeSettingsStyles);
  return (
    <Stack.Screen
      options={{
        title,
        ...(!isTV && { headerStyle: { backgroundColor: c.bgGrouped }, contentStyle: page }),
      }}
    />
  );
}

const WHY_NOT = {
  'not-admin': {
    title: 'No admin access',
    message:
      'The Admin panel is only for administrators of this server. Sign in with an administrator account.',
  },
  'no-server': { title: 'This server is not saved', message: 'It was removed from this device.' },
  'no-account': {
    title: 'Sign in to this server',
    message: 'No account of this server is signed in on this device.',
  },
};

/** Lets a page through only with an administrator's account at hand. */
export function AdminGate({
  serverId,
  title,
  children,
}: {
  serverId: string | undefined;
  title: string;
  children: (target: AdminTarget) => ReactNode;
}) {
  const access = useAdminAccess(serverId);
  return (
    <>
      <AdminHeader title={title} />
      {access.status === 'ready' ? children(access.target) : <Closed access={access} />}
    </>
  );
}

function Closed({ access }: { access: Exclude<AdminAccessState, { status: 'ready' }> }) {
  if (access.status === 'loading') return <LoadingState rows={5} />;
  if (access.status === 'error') return <ErrorState error={access.error} onRetry={access.retry} />;
  return <EmptyState icon="checkmark.shield" {...WHY_NOT[access.reason]} />;
}

/** The scrolling page of a server. Pulled down it reads anew what it shows. `title` heads it on a TV, which has no header. */
export function AdminPage({
  target,
  title,
  wide = false,
  children,
}: {
  target: AdminTarget;
  title?: string;
  wide?: boolean;
  children: ReactNode;
}) {
  const { c } = useTheme();
  const styles = useStyles(makeSettingsStyles);
  const paddingBottom = useTabBottomPadding();
  const pull = usePullRefresh(() => queryClient.invalidateQueries({ queryKey: target.key }));
  const { gutter } = useLayout();
  return (
    <TvScrollView
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={[
        styles.content,
        { paddingBottom },
        isTV && !isTvModern && { paddingHorizontal: gutter },
      ]}
      refreshControl={isTV ? undefined : <RefreshControl {...pull} tint={c.accent} />}
    >
      {isTvModern && !!title && <TvPageTitle title={title} />}
      <View style={[styles.inner, wide && WIDE]}>
        {isTV && !isTvModern && !!title && <ClassicTvTitle title={title} />}
        {children}
      </View>
    </TvScrollView>
  );
}

const WIDE = { width: '100%', maxWidth: isTV ? '100%' : 1200 } as const;
