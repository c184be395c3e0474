import { ActivityIndicator, View } from 'react-native';
import { goBack } from '@/navigation/goTo';
import { useLayout } from '@/theme/layout';
import { scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { sizes, spacing } from '@/theme/tokens';
import { TvScrollView } from '@/tvfocus/scroll';
import { ModalHeader } from '@/ui/modalHeader';
import { EmptyState, ErrorState } from '@/ui/states';
import { DeviceList } from './deviceList';
import { useControllableSessions } from './hooks';
import { useInHand } from './inHand';
import { NO_DEVICES } from './noDevices';
import { GoneCard, NowPlayingCard } from './nowPlayingCard';

/** Another player in the hand. */
export function RemoteScreen({ initialSessionId }: { initialSessionId?: string }) {
  const styles = useStyles(makeStyles);
  const { gutter, safe } = useLayout();
  return (
    <View style={[styles.page, { paddingHorizontal: safe.x }]}>
      <ModalHeader title="Remote" onClose={goBack} modal={false} />
      <TvScrollView contentContainerStyle={[styles.content, { paddingHorizontal: gutter }]}>
        <Players initialSessionId={initialSessionId} />
      </TvScrollView>
    </View>
  );
}

function Players({ initialSessionId }: { initialSessionId?: string }) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const { bp, height } = useLayout();
  const { sessions, data, isPending, isFetchedAfterMount, error, dataUpdatedAt, refetch } =
    useControllableSessions({ poll: true });
  const { chosen, gone, choose } = useInHand(sessions, initialSessionId, isFetchedAfterMount && !error);
  if (isPending) return <ActivityIndicator color={c.text3} />;
  if (error && !data) return <ErrorState error={error} onRetry={refetch} />;
  if (!sessions.length)
    return <EmptyState {...NO_DEVICES} action={{ title: 'Check again', onPress: refetch }} />;
  const isWide = bp === 'expanded' || bp === 'wide';
  return (
    <View style={isWide ? styles.beside : styles.below}>
      <View style={isWide && styles.side}>
        <DeviceList sessions={sessions} selectedId={chosen?.Id} onSelect={choose} />
      </View>
      <View style={isWide && styles.main}>
        {chosen && (
          <NowPlayingCard
            key={chosen.Id}
            session={chosen}
            fetchedAt={dataUpdatedAt}
            artHeight={artHeight(height, isWide)}
          />
        )}
        {gone && <GoneCard session={gone} />}
      </View>
    </View>
  );
}

/** The picture gives way, so that all controls are at hand. A phone on its side has no room for it. */
const artHeight = (windowHeight: number, isWide: boolean): number =>
  isWide ? windowHeight - scaled(510) : Math.max(scaled(120), windowHeight - scaled(620));

const makeStyles = createStyles(({ c }) => ({
  page: { flex: 1, backgroundColor: c.bgGrouped },
  content: { flexGrow: 1, paddingVertical: scaled(spacing.lg) },
  below: { width: '100%', maxWidth: sizes.readableWidth, alignSelf: 'center', gap: spacing.xxl },
  beside: { flexDirection: 'row', justifyContent: 'center', gap: scaled(spacing.xxl) },
  side: { flex: 1, maxWidth: scaled(360) },
  main: { flex: 2, maxWidth: scaled(sizes.readableWidth) },
}));
