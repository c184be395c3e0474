import { useQuery } from '@tanstack/react-query';
import { useLayoutEffect } from 'react';
import { Text, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { createStyles, useStyles } from '@/theme/theme';
import { spacing } from '@/theme/tokens';
import { useFlashListContext } from '@/ui/flashList';
import { ReadingRow } from '../kit/layout';
import { length, makeAdminStyles } from '../kit/styles';
import type { LogReader } from './logReader';
import type { LogLine } from './logText';

/** For how long lines that were scrolled away stay in memory. */
const LINES_KEPT_MS = 10_000;
export const LINE_HEIGHT = length(16, 28);

/** The lines of the file from one to another, read when they come near the screen. */
export function Block({
  reader,
  from,
  to,
  queryKey,
}: {
  reader: LogReader;
  from: number;
  to: number;
  queryKey: readonly string[];
}) {
  const { data } = useQuery({
    queryKey: [...queryKey, from, to],
    queryFn: async () => (await reader.state().text?.read(from, to)) ?? [],
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: LINES_KEPT_MS,
  });
  const list = useFlashListContext();
  const isRead = !!data;
  // Where a row shrinks and grows again within one frame, the list hears of neither.
  useLayoutEffect(() => {
    if (isRead) list?.layout();
  }, [list, isRead]);
  if (!data) return <View style={{ height: (to - from) * LINE_HEIGHT * 2 }} />;
  return <Lines lines={data.map((text, at) => ({ at: from + at, text }))} />;
}

const levelOf = (line: string) =>
  /\[(ERR|FTL|CRT)\]/.test(line) ? 'danger' : line.includes('[WRN]') ? 'warning' : null;

export function Lines({ lines }: { lines: readonly LogLine[] }) {
  const styles = useStyles(makeStyles);
  const { danger, warning } = useStyles(makeAdminStyles);
  const colors = { danger, warning };
  return (
    <ReadingRow style={styles.block}>
      {lines.map(({ at, text }) => {
        const level = levelOf(text);
        return (
          <View key={at} style={styles.row}>
            <Text style={[styles.line, styles.number]}>{at + 1}</Text>
            <Text selectable={!isTV} style={[styles.line, styles.text, level && colors[level]]}>
              {text || ' '}
            </Text>
          </View>
        );
      })}
    </ReadingRow>
  );
}

const makeStyles = createStyles(({ c }) => ({
  block: { paddingHorizontal: length(spacing.sm, 24) },
  row: { flexDirection: 'row', gap: length(spacing.sm, 16) },
  line: { fontFamily: 'monospace', fontSize: length(12, 20), lineHeight: LINE_HEIGHT },
  number: { width: length(48, 90), textAlign: 'right', color: c.text3, userSelect: 'none' },
  text: { flex: 1, color: c.text },
}));
