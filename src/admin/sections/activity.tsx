import type { ActivityLogEntry } from '@jellyfin/sdk/lib/generated-client/models';
import { useInfiniteQuery } from '@tanstack/react-query';
import { memo, useState } from 'react';
import { Text, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { useStyles, useTheme } from '@/theme/theme';
import { radius } from '@/theme/tokens';
import { TvButtonRow, TvFocusGuide } from '@/tvfocus/page';
import { Button } from '@/ui/button';
import { Chip } from '@/ui/chip';
import { joined } from '@/ui/format';
import { Icon, type IconName } from '@/ui/icon';
import { makeSettingsStyles } from '@/ui/settingsStyles';
import { LoadingState } from '@/ui/skeletons';
import { EmptyState, ErrorState } from '@/ui/states';
import { timeOf } from '../formats';
import { ReadingRow } from '../kit/layout';
import { length, makeAdminStyles } from '../kit/styles';
import { adminKeys } from '../live';
import type { ActivityPage } from '../operations';
import { useSince } from '../timeTexts';
import type { AdminTarget } from '../useAdminAccess';

const FRESH_MS = 30_000;

const useActivity = (target: AdminTarget) =>
  useInfiniteQuery({
    queryKey: adminKeys.activity(target),
    queryFn: ({ pageParam }) => target.api.activity(pageParam),
    initialPageParam: 0,
    getNextPageParam: ({ startIndex, count, total }: ActivityPage) => {
      const next = startIndex + count;
      return count > 0 && next < total ? next : undefined;
    },
    staleTime: FRESH_MS,
  });

const SIGN_INS = [
  'AuthenticationSucceeded',
  'AuthenticationFailed',
  'SessionStarted',
  'SessionEnded',
  'UserLockedOut',
];
const PLAYBACK = ['VideoPlayback', 'VideoPlaybackStopped', 'AudioPlayback', 'AudioPlaybackStopped'];

const isError = ({ Severity }: ActivityLogEntry) => Severity === 'Error' || Severity === 'Critical';

const FILTERS: { label: string; keeps: (entry: ActivityLogEntry) => boolean }[] = [
  { label: 'All', keeps: () => true },
  { label: 'Sign-ins', keeps: ({ Type }) => SIGN_INS.includes(Type ?? '') },
  { label: 'Playback', keeps: ({ Type }) => PLAYBACK.includes(Type ?? '') },
  {
    label: 'Errors',
    // The server calls most failures information.
    keeps: (entry) =>
      isError(entry) || entry.Severity === 'Warning' || /Failed|Failure|LockedOut/.test(entry.Type ?? ''),
  },
];

/** Entries that were written between two pages push the older ones on: some come twice. */
export const entriesOf = (pages: readonly ActivityPage[]): ActivityLogEntry[] => [
  ...new Map(pages.flatMap(({ items }) => items).map((entry) => [entry.Id, entry])).values(),
];

/** What happened on the server, the latest first. */
export function ActivitySection({ target }: { target: AdminTarget }) {
  const styles = useStyles(makeAdminStyles);
  const { card } = useStyles(makeSettingsStyles);
  const [filter, setFilter] = useState(0);
  const activity = useActivity(target);
  const { data, error, hasNextPage, isFetchNextPageError, isFetchingNextPage } = activity;
  if (!data)
    return activity.isError ? (
      <ErrorState error={error} onRetry={activity.refetch} />
    ) : (
      <LoadingState rows={8} />
    );

  const shown = entriesOf(data.pages).filter((entry) => FILTERS[filter]?.keeps(entry));
  const loaded = data.pages.reduce((sum, { count }) => sum + count, 0);
  const more = () => void activity.fetchNextPage();
  return (
    <>
      <TvFocusGuide autoFocus style={styles.stack}>
        <TvButtonRow accessibilityRole="tablist" style={styles.wrap}>
          {FILTERS.map(({ label }, at) => (
            <Chip key={label} label={label} selected={at === filter} onPress={() => setFilter(at)} />
          ))}
        </TvButtonRow>
        {shown.length === 0 ? (
          <NothingShown filtered={filter > 0} hasMore={hasNextPage} />
        ) : (
          <View style={card}>
            {shown.map((entry) => (
              <Entry key={entry.Id} entry={entry} last={entry === shown.at(-1)} />
            ))}
          </View>
        )}
      </TvFocusGuide>
      <Text style={[styles.note, CENTRED]}>{`${loaded} of ${data.pages[0]?.total ?? 0} entries loaded`}</Text>
      {isFetchNextPageError && <ErrorState compact error={error} onRetry={more} style={INLINE} />}
      {hasNextPage && (
        <Button
          // A TV's focus goes back to the entry that had it last, and from there on to the new ones.
          key={shown.length}
          title="Load more"
          variant="tonal"
          loading={isFetchingNextPage}
          onPress={more}
          containerStyle={isTV && MIDDLE}
        />
      )}
    </>
  );
}
const INLINE = { marginHorizontal: 0 };
const CENTRED = { textAlign: 'center' } as const;
/** As wide as a TV's page it would grow beyond the picture. */
const MIDDLE = { alignSelf: 'center' } as const;

function NothingShown({ filtered, hasMore }: { filtered: boolean; hasMore: boolean }) {
  const message = !filtered
    ? 'The server has no activity to show.'
    : hasMore
      ? 'None in the entries that are loaded. Load more to look further back.'
      : 'None in the log.';
  return (
    <EmptyState
      icon="clock.arrow.circlepath"
      title={filtered ? 'No matching entries' : 'No activity'}
      message={message}
    />
  );
}

const ICONS: [type: RegExp, icon: IconName][] = [
  [/Authentication|Session|LockedOut/, 'person'],
  [/^Audio.*Playback/, 'music.note'],
  [/Playback/, 'play.fill'],
  [/Task/, 'calendar.badge.clock'],
  [/User/, 'person.2'],
];

/** There can be thousands: one that is there already is not drawn again when more come. */
const Entry = memo(function Entry({ entry, last }: { entry: ActivityLogEntry; last: boolean }) {
  const { c } = useTheme();
  const styles = useStyles(makeAdminStyles);
  const rows = useStyles(makeSettingsStyles);
  const { Name, ShortOverview, Type = '', Severity, Date: date } = entry;
  const hasFailed = isError(entry);
  const isWarning = Severity === 'Warning';
  const icon = ICONS.find(([type]) => type.test(Type ?? ''))?.[1] ?? 'info.circle';
  const time = timeOf(date);
  const since = useSince(date);
  const at = time === null ? '' : new Date(time).toLocaleString();
  const mark = hasFailed ? 'Error. ' : isWarning ? 'Warning. ' : '';
  return (
    <ReadingRow accessibilityLabel={`${mark}${Name}. ${ShortOverview ?? ''} ${at}`} style={rows.rowPad}>
      <View style={[SQUARE, { backgroundColor: c.surface2 }]}>
        <Icon
          name={hasFailed || isWarning ? 'exclamationmark.triangle' : icon}
          size={length(17, 30)}
          color={hasFailed ? c.danger : isWarning ? c.warning : c.text2}
        />
      </View>
      <View style={[rows.row, rows.rowBody, !last && rows.rowBorder]}>
        <View style={styles.fill}>
          <Text style={styles.text}>{Name}</Text>
          {!!ShortOverview && <Text style={[styles.note, hasFailed && styles.danger]}>{ShortOverview}</Text>}
          <Text style={styles.note}>{joined(since, at)}</Text>
        </View>
      </View>
    </ReadingRow>
  );
});

const SQUARE = {
  width: length(32, 56),
  height: length(32, 56),
  borderRadius: radius.sm,
  alignItems: 'center',
  justifyContent: 'center',
} as const;
