import type { FolderStorageDto, SystemInfo, TaskInfo } from '@jellyfin/sdk/lib/generated-client/models';
import { useQuery } from '@tanstack/react-query';
import { Text, View } from 'react-native';
import { useLookedAt } from '@/navigation/lookedAt';
import { useStyles } from '@/theme/theme';
import { radius } from '@/theme/tokens';
import { joined } from '@/ui/format';
import { LoadingState } from '@/ui/skeletons';
import { ErrorState } from '@/ui/states';
import { Touchable } from '@/ui/touchable';
import { formatDiskSize } from '../formats';
import { Card, CardGrid, ReadingRow } from '../kit/layout';
import { Badge, Bar, Fact, SectionHeader } from '../kit/marks';
import { length, makeAdminStyles } from '../kit/styles';
import { adminKeys } from '../live';
import { openAdminSection } from '../navigation';
import { isRunning, taskStatus } from '../taskRules';
import type { AdminTarget } from '../useAdminAccess';
import { useSessions } from './sessions';
import { useTasks } from './tasks';

const INFO_FRESH_MS = 30_000;
const STORAGE_FRESH_MS = 5 * 60_000;

export const useSystemInfo = (target: AdminTarget) =>
  useQuery({
    queryKey: adminKeys.info(target),
    queryFn: target.api.systemInfo,
    staleTime: INFO_FRESH_MS,
  });

/** What the server is, who uses it, what it is doing and how full it is. */
export function DashboardSection({ target }: { target: AdminTarget }) {
  const { data, error, isError, refetch } = useSystemInfo(target);
  if (!data) return isError ? <ErrorState error={error} onRetry={refetch} /> : <LoadingState rows={4} />;
  return (
    <>
      <ServerCard info={data} target={target} />
      <CardGrid>
        <SessionsTile target={target} />
        <TasksTile target={target} />
      </CardGrid>
      <Storage target={target} />
    </>
  );
}

function ServerCard({ info, target }: { info: SystemInfo; target: AdminTarget }) {
  const styles = useStyles(makeAdminStyles);
  const { Version, OperatingSystemDisplayName, OperatingSystem, SystemArchitecture, LocalAddress } = info;
  const system = OperatingSystemDisplayName || OperatingSystem;
  return (
    <Card>
      <Text numberOfLines={2} style={styles.title}>
        {info.ServerName || target.serverName}
      </Text>
      {(info.HasPendingRestart || info.HasUpdateAvailable || info.IsShuttingDown) && (
        <View style={styles.wrap}>
          {info.HasPendingRestart && <Badge label="Restart pending" tone="warning" icon="arrow.clockwise" />}
          {info.HasUpdateAvailable && <Badge label="Update available" tone="accent" />}
          {info.IsShuttingDown && <Badge label="Shutting down" tone="danger" icon="power" />}
        </View>
      )}
      <Fact label="Version" value={Version ? `Jellyfin ${Version}` : 'Unknown'} />
      {/* Without a name of the system the server tells an architecture that it doesn't have. */}
      {!!system && <Fact label="Operating system" value={joined(system, SystemArchitecture)} />}
      {!!LocalAddress && <Fact label="Local address" value={LocalAddress} mono />}
    </Card>
  );
}

/** Equally wide, unless large letters need more. */
const STAT = { flexGrow: 1, minWidth: length(80, 140) };

function Stat({ value, label }: { value: number | undefined; label: string }) {
  const styles = useStyles(makeAdminStyles);
  return (
    <View style={STAT}>
      <Text style={styles.figure}>{value ?? '–'}</Text>
      <Text numberOfLines={1} style={styles.note}>
        {label}
      </Text>
    </View>
  );
}

function SessionsTile({ target }: { target: AdminTarget }) {
  const styles = useStyles(makeAdminStyles);
  const { data, isError } = useSessions(target, useLookedAt());
  const playing = data?.filter(({ NowPlayingItem }) => NowPlayingItem);
  const transcoding = playing?.filter(({ PlayState }) => PlayState?.PlayMethod === 'Transcode');
  return (
    <Touchable
      kind="tile"
      radius={radius.lg}
      focusScale={1.02}
      accessibilityRole="button"
      accessibilityLabel={`Sessions: ${data?.length ?? 0} active, ${playing?.length ?? 0} playing. Open Now playing`}
      onPress={() => openAdminSection(target.serverId, 'sessions')}
    >
      <Card>
        <Text style={styles.name}>Sessions</Text>
        {isError && !data ? (
          <Text style={[styles.text, styles.quiet]}>Could not load the sessions.</Text>
        ) : (
          <View style={styles.wrap}>
            <Stat value={data?.length} label="active" />
            <Stat value={playing?.length} label="playing" />
            <Stat value={transcoding?.length} label="transcoding" />
          </View>
        )}
      </Card>
    </Touchable>
  );
}

function TasksTile({ target }: { target: AdminTarget }) {
  const styles = useStyles(makeAdminStyles);
  const { data, isError } = useTasks(target, useLookedAt());
  const running = data?.filter(isRunning) ?? [];
  return (
    <Touchable
      kind="tile"
      radius={radius.lg}
      focusScale={1.02}
      accessibilityRole="button"
      accessibilityLabel={`Running tasks: ${running.length}. Open Scheduled tasks`}
      onPress={() => openAdminSection(target.serverId, 'tasks')}
    >
      <Card>
        <Text style={styles.name}>Running tasks</Text>
        {running.length === 0 && (
          <Text style={[styles.text, styles.quiet]}>
            {isError && !data ? 'Could not load the tasks.' : 'No task runs now.'}
          </Text>
        )}
        {running.map((task) => (
          <RunningTask key={task.Id} task={task} />
        ))}
      </Card>
    </Touchable>
  );
}

function RunningTask({ task }: { task: TaskInfo }) {
  const styles = useStyles(makeAdminStyles);
  return (
    <View style={styles.lines}>
      <View style={styles.ends}>
        <Text numberOfLines={1} style={[styles.text, styles.words]}>
          {task.Name}
        </Text>
        <Text style={styles.note}>{taskStatus(task).label.replace('Running · ', '')}</Text>
      </View>
      <Bar value={(task.CurrentProgressPercentage ?? 0) / 100} label={`${task.Name} progress`} />
    </View>
  );
}

/** What stands below keeps about its place when the disks come. */
const STORAGE_ROOM = { minHeight: length(420, 420) };

/** Loads and fails apart from the rest. */
function Storage({ target }: { target: AdminTarget }) {
  const styles = useStyles(makeAdminStyles);
  const { data, error, isError, isPending, refetch } = useQuery({
    queryKey: adminKeys.storage(target),
    queryFn: target.api.storage,
    staleTime: STORAGE_FRESH_MS,
  });
  if (isPending)
    return (
      <View style={[styles.lines, STORAGE_ROOM]}>
        <SectionHeader title="Storage" />
        <LoadingState rows={5} />
      </View>
    );
  if (!data && !isError) return null;
  const { Libraries: libraries = [], TranscodingTempFolder, CacheFolder, ProgramDataFolder } = data ?? {};
  const own = [
    { name: 'Transcode folder', folder: TranscodingTempFolder },
    { name: 'Cache', folder: CacheFolder },
    { name: 'Server data', folder: ProgramDataFolder },
  ];
  return (
    <View style={styles.lines}>
      <SectionHeader title="Storage" />
      {isError ? (
        <ErrorState compact error={error} onRetry={refetch} style={{ marginHorizontal: 0 }} />
      ) : (
        <Card style={styles.stack}>
          {!libraries?.length && <Text style={[styles.text, styles.quiet]}>No library folders.</Text>}
          {libraries?.map(({ Id, Name, Folders }) => (
            <ReadingRow key={Id} style={styles.framedLines}>
              <Text style={styles.name}>{Name}</Text>
              {Folders?.map((folder) => (
                <Disk key={folder.Path} label={folder.Path ?? ''} folder={folder} />
              ))}
            </ReadingRow>
          ))}
          <ReadingRow style={styles.framedLines}>
            <Text style={styles.name}>Server</Text>
            {own.map(
              ({ name, folder }) =>
                folder && <Disk key={name} label={joined(name, folder.Path)} folder={folder} />,
            )}
          </ReadingRow>
        </Card>
      )}
    </View>
  );
}

/** A folder that the server can't look at has a size below zero. */
const given = (size: number | undefined) => (size !== undefined && size >= 0 ? size : null);
const ALMOST_FULL = 0.85;
const FULL = 0.95;

function Disk({ label, folder }: { label: string; folder: FolderStorageDto }) {
  const styles = useStyles(makeAdminStyles);
  const free = given(folder.FreeSpace);
  const used = given(folder.UsedSpace);
  const total = free !== null && used !== null ? free + used : null;
  const share = total && used !== null ? used / total : null;
  const sizes = [
    free !== null && `${formatDiskSize(free)} free`,
    total !== null && `of ${formatDiskSize(total)}`,
  ].filter(Boolean);
  return (
    <View style={styles.lines}>
      <View style={styles.ends}>
        <Text numberOfLines={1} ellipsizeMode="middle" style={[styles.note, styles.words]}>
          {label}
        </Text>
        <Text style={styles.note}>{sizes.join(' ') || 'Size unknown'}</Text>
      </View>
      {share !== null && (
        <Bar
          value={share}
          tone={share > FULL ? 'danger' : share > ALMOST_FULL ? 'warning' : 'accent'}
          label={`${label}: ${Math.round(share * 100)} % used`}
        />
      )}
    </View>
  );
}
