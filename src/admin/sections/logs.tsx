import type { LogFile } from '@jellyfin/sdk/lib/generated-client/models';
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { titleLines } from '@/theme/layout';
import { useStyles, useTheme } from '@/theme/theme';
import { formatBytes } from '@/ui/format';
import { Chevron, Group, LeadingIcon } from '@/ui/settingsRows';
import { makeSettingsStyles } from '@/ui/settingsStyles';
import { LoadingState } from '@/ui/skeletons';
import { EmptyState, ErrorState } from '@/ui/states';
import { isLit, Touchable } from '@/ui/touchable';
import { timeOf } from '../formats';
import { Split } from '../kit/split';
import { makeAdminStyles } from '../kit/styles';
import { adminKeys } from '../live';
import { LogViewer } from '../logs/viewer';
import { openAdminLog } from '../navigation';
import { useSince } from '../timeTexts';
import type { AdminTarget } from '../useAdminAccess';

const FRESH_MS = 30_000;

const useLogFiles = (target: AdminTarget) =>
  useQuery({ queryKey: adminKeys.logs(target), queryFn: target.api.logFiles, staleTime: FRESH_MS });

const latestFirst = (files: readonly LogFile[]): LogFile[] =>
  [...files].sort((a, b) => {
    const [timeA, timeB] = [timeOf(a.DateModified), timeOf(b.DateModified)];
    return timeA === null || timeB === null ? 0 : timeB - timeA;
  });

/** What the server writes down. */
export function LogsSection({
  target,
  selected,
  onOpen,
}: {
  target: AdminTarget;
  selected?: string;
  onOpen?: (name: string) => void;
}) {
  const { data, error, isError, refetch } = useLogFiles(target);
  const open = onOpen ?? ((name: string) => openAdminLog(target.serverId, name));
  if (!data) return isError ? <ErrorState error={error} onRetry={refetch} /> : <LoadingState rows={5} />;
  if (!data.length) return <EmptyState icon="doc.text" title="No log files" />;
  const files = latestFirst(data);
  return (
    <Group
      title={`Log files · ${files.length}`}
      footer="Logs can contain user names and addresses of your network. Share them with care."
    >
      {files.map((file) => (
        <FileRow
          key={file.Name}
          file={file}
          selected={file.Name === selected}
          last={file === files.at(-1)}
          onPress={() => open(file.Name ?? '')}
        />
      ))}
    </Group>
  );
}

function FileRow({
  file,
  selected,
  last,
  onPress,
}: {
  file: LogFile;
  selected: boolean;
  last: boolean;
  onPress: () => void;
}) {
  const { c } = useTheme();
  const rows = useStyles(makeSettingsStyles);
  const { text, note, mono, fill } = useStyles(makeAdminStyles);
  const size = formatBytes(file.Size);
  const since = useSince(file.DateModified);
  return (
    <Touchable
      kind="row"
      onPress={onPress}
      accessibilityRole="button"
      accessibilityLabel={`${file.Name}, ${size}, changed ${since ?? ''}`}
      accessibilityState={{ selected }}
      style={(state) => [
        rows.rowPad,
        selected && { backgroundColor: c.accentSoft },
        isLit(state) && rows.rowPressed,
      ]}
    >
      <LeadingIcon name="doc.text" />
      <View style={[rows.row, rows.rowBody, !last && rows.rowBorder]}>
        <View style={fill}>
          <Text numberOfLines={titleLines()} ellipsizeMode="middle" style={[text, mono]}>
            {file.Name}
          </Text>
          <Text style={note}>{`${size} · changed ${since ?? 'unknown'}`}</Text>
        </View>
        <Chevron />
      </View>
    </Touchable>
  );
}

/** The files, and the chosen one beside them. */
export function LogsSplit({ target }: { target: AdminTarget }) {
  const { data = [] } = useLogFiles(target);
  const [chosen, setChosen] = useState<string | null>(null);
  const shown = chosen ?? latestFirst(data)[0]?.Name;
  return (
    <Split
      title={isTV ? 'Logs' : undefined}
      column={<LogsSection target={target} selected={shown} onOpen={setChosen} />}
      columnWidth={380}
    >
      {shown ? (
        <LogViewer key={shown} target={target} name={shown} />
      ) : (
        <EmptyState icon="doc.text" title="No log file" />
      )}
    </Split>
  );
}
