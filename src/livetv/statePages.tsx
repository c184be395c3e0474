import { router } from 'expo-router';
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { iptv } from '@/iptv/iptv';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, radius, sizes, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvButtonRow } from '@/tvfocus/page';
import { TvScrollView } from '@/tvfocus/scroll';
import { Button } from '@/ui/button';
import { Icon, type IconName } from '@/ui/icon';
import { LoadingState } from '@/ui/skeletons';
import { tvModernState } from '@/ui/states';
import { providerFormHref, useLiveGroup } from './links';
import type { Browsing } from './useBrowsing';

type StatePageProps = {
  icon: IconName;
  failed?: boolean;
  title: string;
  text: string;
  children?: ReactNode;
};

/** In the place of a list: what is the matter, and what to do about it. */
export function StatePage({ icon, failed = false, title, text, children }: StatePageProps) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  return (
    <View accessibilityRole={failed ? 'alert' : undefined} style={styles.page}>
      {isTvModern ? (
        <Icon name={icon} size={tvModernState.iconSize} color={c.text3} />
      ) : (
        <View style={styles.glyph}>
          <Icon name={icon} size={scaled(iconSize.lg)} color={failed ? c.danger : c.accent} />
        </View>
      )}
      <Text style={isTvModern ? tvModernState.title : styles.title}>{title}</Text>
      <Text style={isTvModern ? tvModernState.message : styles.text}>{text}</Text>
      <TvButtonRow style={isTvModern ? tvModernState.actions : styles.actions}>{children}</TvButtonRow>
    </View>
  );
}

export function NoProviders() {
  const styles = useStyles(makeStyles);
  const group = useLiveGroup();
  const add = (kind: 'xtream' | 'm3u') => () => router.push(providerFormHref(group, { kind }));
  return (
    <TvScrollView contentContainerStyle={styles.scrolled}>
      {isTV && (
        <Text accessibilityRole="header" style={styles.pageTitle}>
          Live TV
        </Text>
      )}
      <StatePage
        icon="tv"
        title="Add an IPTV provider"
        text="Watch live channels from an Xtream login or an M3U playlist. Your provider gives you the details."
      >
        <Button title="Xtream login" icon="key" preferredFocus={isTV} onPress={add('xtream')} />
        <Button variant="tonal" title="M3U playlist" icon="list.bullet" onPress={add('m3u')} />
      </StatePage>
    </TvScrollView>
  );
}

export function ChannelsFailed({ browsing: { providerId, data } }: { browsing: Browsing }) {
  const group = useLiveGroup();
  return (
    <StatePage failed icon="wifi.exclamationmark" title="The channels did not load" text={data.error ?? ''}>
      <Button
        title="Try again"
        icon="arrow.clockwise"
        preferredFocus={isTV}
        onPress={() => void iptv.refresh(providerId)}
      />
      <Button
        variant="tonal"
        title="Edit provider"
        onPress={() => router.push(providerFormHref(group, { id: providerId }))}
      />
    </StatePage>
  );
}

export function ChannelsLoading({ name = 'your provider' }: { name?: string }) {
  const styles = useStyles(makeStyles);
  return (
    <View style={styles.loading}>
      <Text style={styles.loadingText}>
        {`Loading the channels of ${name}. A large list can take a minute.`}
      </Text>
      <LoadingState rows={8} style={styles.skeleton} />
    </View>
  );
}

/** The list that shows is an old one. */
export function RefreshFailed({ error }: { error: string }) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  return (
    <View accessibilityRole="alert" style={styles.banner}>
      <Icon name="exclamationmark.triangle" size={scaled(iconSize.sm)} color={c.danger} />
      <Text numberOfLines={3} style={styles.bannerText}>
        {error}
      </Text>
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  scrolled: { flexGrow: 1 },
  pageTitle: {
    ...(isTvModern ? tvFont(tvm.type.pageTitle) : font(type.title1)),
    color: c.text,
    marginHorizontal: u(tvm.size.gutter),
    marginTop: u(20),
  },
  page: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    padding: scaled(spacing.xxl),
    gap: scaled(spacing.sm),
  },
  glyph: {
    width: scaled(72),
    height: scaled(72),
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: c.accentSoft,
  },
  title: { ...font(type.title3), color: c.text, textAlign: 'center', marginTop: scaled(spacing.sm) },
  text: {
    ...font(type.subheadline),
    color: c.text2,
    textAlign: 'center',
    maxWidth: scaled(sizes.formMaxWidth - spacing.huge),
  },
  actions: {
    gap: scaled(spacing.md),
    marginTop: scaled(spacing.lg),
    flexDirection: isTV ? 'row' : 'column',
    ...(!isTV && { width: '100%', maxWidth: 320 }),
  },
  loading: { flex: 1, gap: spacing.sm },
  loadingText: { ...font(type.subheadline), color: c.text2, paddingVertical: scaled(spacing.sm) },
  skeleton: { paddingHorizontal: 0 },
  banner: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: scaled(spacing.md),
    padding: scaled(spacing.md),
    borderRadius: radius.lg,
    backgroundColor: c.surface,
  },
  bannerText: { ...font(type.footnote), color: c.text, flex: 1 },
}));
