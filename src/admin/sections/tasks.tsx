import type { TaskInfo } from '@jellyfin/sdk/lib/generated-client/models';
import { useQuery } from '@tanstack/react-query';
import { Text, View } from 'react-native';
import { confirmDestructive } from '@/actions/confirm';
import { useLookedAt } from '@/navigation/lookedAt';
import { isTV } from '@/theme/flags';
import { useStyles } from '@/theme/theme';
import { Button } from '@/ui/button';
import { LoadingState } from '@/ui/skeletons';
import { EmptyState, ErrorState } from '@/ui/states';
import { formatUntil } from '../formats';
import { Card, CardGrid } from '../kit/layout';
import { Badge, Bar, LiveNote, SectionHeader, type Tone } from '../kit/marks';
import { makeAdminStyles } from '../kit/styles';
import { adminKeys, refreshDelay, TASK_REFRESH_MS } from '../live';
import { groupTasks, isRunning, nextRun, type TaskBadge, taskStatus } from '../taskRules';
import { useSince, useTimeText } from '../timeTexts';
import type { AdminTarget } from '../useAdminAccess';
import { useAdminAction } from '../useAdminAction';

const IDLE_REFRESH_MS = 30_000;

export const useTasks = (target: AdminTarget, live: boolean) =>
  useQuery({
    queryKey: adminKeys.tasks(target),
    queryFn: target.api.tasks,
    staleTime: 0,
    refetchInterval: ({ state }) =>
      refreshDelay(
        live,
        state.data?.some(isRunning) ? TASK_REFRESH_MS : IDLE_REFRESH_MS,
        state.fetchFailureCount,
      ),
  });

/** What the server does by itself, and when. */
export function TasksSection({ target }: { target: AdminTarget }) {
  const styles = useStyles(makeAdminStyles);
  const live = useLookedAt();
  const { data, error, isError, dataUpdatedAt, refetch } = useTasks(target, live);
  if (!data) return isError ? <ErrorState error={error} onRetry={refetch} /> : <LoadingState rows={6} />;
  const groups = groupTasks(data);
  return (
    <>
      <LiveNote at={dataUpdatedAt} live={live} error={isError} />
      {groups.length === 0 && <EmptyState icon="calendar.badge.clock" title="No scheduled tasks" />}
      {groups.map(({ category, tasks }) => (
        <View key={category} style={styles.lines}>
          <SectionHeader title={category} />
          <CardGrid>
            {tasks.map((task) => (
              <TaskCard key={task.Id} task={task} target={target} />
            ))}
          </CardGrid>
        </View>
      ))}
    </>
  );
}

const TONES: Record<TaskBadge['tone'], Tone> = {
  running: 'accent',
  never: 'neutral',
  ok: 'success',
  failed: 'danger',
  cancelled: 'warning',
};

function nextRunText(task: TaskInfo, now: number): string {
  const next = formatUntil(nextRun(task, now), now);
  const atStart = task.Triggers?.some(({ Type }) => Type === 'StartupTrigger');
  return next ?? (atStart ? 'When the server starts' : 'Not scheduled');
}

/** Large letters push the badge below it. */
const NAME = { flexGrow: 1, flexBasis: 180 };

function TaskCard({ task, target }: { task: TaskInfo; target: AdminTarget }) {
  const styles = useStyles(makeAdminStyles);
  const { Description, CurrentProgressPercentage, LastExecutionResult: last } = task;
  const name = task.Name ?? 'Task';
  const { tone, label } = taskStatus(task);
  const lastRun = useSince(last?.EndTimeUtc) ?? 'never';
  const nextRunAt = useTimeText((now) => nextRunText(task, now));
  return (
    <Card>
      <View style={styles.ends}>
        <Text numberOfLines={2} style={[styles.name, NAME]}>
          {name}
        </Text>
        <Badge label={label} tone={TONES[tone]} />
      </View>
      {!!Description && (
        <Text numberOfLines={2} style={styles.note}>
          {Description}
        </Text>
      )}
      {isRunning(task) && <Bar value={(CurrentProgressPercentage ?? 0) / 100} label={`${name} progress`} />}
      <View>
        <Text style={styles.note}>{`Last run: ${lastRun}`}</Text>
        <Text style={styles.note}>{`Next run: ${nextRunAt}`}</Text>
      </View>
      {last?.Status === 'Failed' && !!last.ErrorMessage && (
        <Text numberOfLines={3} style={[styles.note, styles.danger]}>
          {last.ErrorMessage}
        </Text>
      )}
      <TaskButton task={task} name={name} target={target} />
    </Card>
  );
}

function TaskButton({ task, name, target }: { task: TaskInfo; name: string; target: AdminTarget }) {
  const { buttons } = useStyles(makeAdminStyles);
  const { busy, run } = useAdminAction();
  const id = task.Id ?? '';
  const invalidate = [adminKeys.tasks(target)];
  const start = () =>
    run('start', () => target.api.startTask(id), {
      success: `${name} started`,
      icon: 'play.fill',
      invalidate,
    });
  const isStopping = task.State === 'Cancelling';
  const stop = async () => {
    if (isStopping) return;
    const message = 'The task stops now. It runs again at its next scheduled time.';
    if (!(await confirmDestructive(`Stop ${name}?`, message, 'Stop'))) return;
    await run('stop', () => target.api.stopTask(id), {
      success: `${name} is stopping`,
      icon: 'stop.fill',
      invalidate,
    });
  };
  return (
    <View style={buttons}>
      {isRunning(task) ? (
        <Button
          variant="smallTonal"
          title={isStopping ? 'Stopping' : 'Stop'}
          icon="stop.fill"
          // A button that is off would lose the remote's focus.
          disabled={isStopping && !isTV}
          loading={busy('stop')}
          accessibilityLabel={`Stop ${name}`}
          onPress={stop}
        />
      ) : (
        <Button
          variant="smallTonal"
          title="Run now"
          icon="play.fill"
          loading={busy('start')}
          accessibilityLabel={`Run ${name} now`}
          onPress={start}
        />
      )}
    </View>
  );
}
