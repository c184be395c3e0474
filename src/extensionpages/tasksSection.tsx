import { Text, View } from 'react-native';
import { RowHeader } from '@/browse/rowHeader';
import { type FollowedTask, useTasks } from '@/extensions/flows/tasks';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { font } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { radius, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';

/** On Home, while extensions work on something for the user. */
export function ExtensionTasksSection() {
  const tasks = useTasks((state) => state.tasks);
  const { gutter, gap, sectionGap } = useLayout();
  if (!tasks.length) return null;
  return (
    <View style={{ marginTop: sectionGap }}>
      <RowHeader title="Tasks" />
      <View style={{ paddingHorizontal: gutter, gap }}>
        {tasks.map((task) => (
          <TaskCard key={task.key} task={task} />
        ))}
      </View>
    </View>
  );
}

const percentOf = ({ phase, progress }: FollowedTask) =>
  phase === 'done' ? 100 : Math.round((progress ?? 0) * 100);

function stateOf(task: FollowedTask): { shown: string; told: string } {
  const { phase, progress } = task;
  if (phase !== 'running') return { shown: phase === 'done' ? 'Done' : 'Failed', told: phase };
  if (progress === null) return { shown: 'Starting', told: 'running' };
  const percent = `${percentOf(task)}%`;
  return { shown: percent, told: percent };
}

function TaskCard({ task }: { task: FollowedTask }) {
  const styles = useStyles(makeStyles);
  const { title, message, extensionName, phase } = task;
  const { shown, told } = stateOf(task);
  const hasFailed = phase === 'failed';
  return (
    <View accessible accessibilityLabel={`${title}, ${told}`} style={styles.card}>
      <View style={styles.line}>
        <Text numberOfLines={1} style={styles.title}>
          {title}
        </Text>
        <Text style={[styles.state, hasFailed && styles.failed]}>{shown}</Text>
      </View>
      <View style={styles.track}>
        <View style={[styles.bar, hasFailed && styles.failedBar, { width: `${percentOf(task)}%` }]} />
      </View>
      <Text numberOfLines={2} style={styles.note}>
        {message || extensionName}
      </Text>
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  card: {
    gap: isTvModern ? u(14) : spacing.sm,
    padding: isTvModern ? u(24) : spacing.lg,
    borderRadius: isTvModern ? u(20) : radius.lg,
    borderCurve: 'continuous',
    backgroundColor: isTV ? c.surface : c.surface2,
  },
  line: { flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  title: { ...(isTvModern ? tvFont(tvm.type.body) : font(type.headline)), color: c.text, flex: 1 },
  state: {
    ...(isTvModern ? tvFont(tvm.type.body) : font(type.subheadline, { tabular: true })),
    color: c.text2,
  },
  failed: { color: c.danger },
  track: { height: 4, borderRadius: 2, overflow: 'hidden', backgroundColor: c.surface3 },
  bar: { height: 4, borderRadius: 2, backgroundColor: c.accent },
  failedBar: { backgroundColor: c.danger },
  note: { ...(isTvModern ? tvFont(tvm.type.tileMeta) : font(type.footnote)), color: c.text2 },
}));
