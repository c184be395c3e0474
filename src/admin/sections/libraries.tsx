import type { VirtualFolderInfo } from '@jellyfin/sdk/lib/generated-client/models';
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useLookedAt } from '@/navigation/lookedAt';
import { isTV } from '@/theme/flags';
import { useStyles } from '@/theme/theme';
import { TvButtonRow } from '@/tvfocus/page';
import { Button } from '@/ui/button';
import { counted, joined } from '@/ui/format';
import type { IconName } from '@/ui/icon';
import { OptionSheet } from '@/ui/optionSheet';
import { LeadingIcon, SettingsSwitch } from '@/ui/settingsRows';
import { LoadingState } from '@/ui/skeletons';
import { EmptyState, ErrorState } from '@/ui/states';
import { Touchable } from '@/ui/touchable';
import { Card, CardGrid } from '../kit/layout';
import { Bar } from '../kit/marks';
import { makeAdminStyles } from '../kit/styles';
import { adminKeys, TASK_REFRESH_MS } from '../live';
import type { RefreshMode } from '../operations';
import { LIBRARY_SCAN_TASK_KEY } from '../taskRules';
import type { AdminTarget } from '../useAdminAccess';
import { type RunAction, useAdminAction } from '../useAdminAction';
import { useTasks } from './tasks';

const FRESH_MS = 30_000;
/** After a request a library is idle for a moment before it begins. */
const SETTLING_MS = 10_000;

const isAtWork = ({ RefreshStatus }: VirtualFolderInfo) =>
  RefreshStatus === 'Active' || RefreshStatus === 'Queued';

/** With `watch` it follows libraries that are being read; `until` also before the server says so. */
export const useLibraries = (target: AdminTarget, watch: boolean, until = 0) =>
  useQuery({
    queryKey: adminKeys.libraries(target),
    queryFn: target.api.libraries,
    staleTime: FRESH_MS,
    refetchInterval: ({ state }) =>
      watch && (state.data?.some(isAtWork) || Date.now() < until) && TASK_REFRESH_MS,
  });

/** What the libraries hold is looked for here; how they are made is the web dashboard's. */
export function LibrariesSection({ target }: { target: AdminTarget }) {
  const live = useLookedAt();
  const [settlesAt, setSettlesAt] = useState(0);
  const { data, error, isError, refetch } = useLibraries(target, live, settlesAt);
  const { busy, run: runAction } = useAdminAction();
  if (!data) return isError ? <ErrorState error={error} onRetry={refetch} /> : <LoadingState rows={4} />;

  const run: RunAction = (key, operation, options) => {
    setSettlesAt(Date.now() + SETTLING_MS);
    const invalidate = [adminKeys.libraries(target), adminKeys.tasks(target)];
    return runAction(key, operation, { ...options, invalidate });
  };
  return (
    <>
      <AllLibraries target={target} busy={busy('scan-all')} run={run} />
      {data.length === 0 && (
        <EmptyState
          icon="square.stack"
          title="No libraries"
          message="Add libraries in the web dashboard of the server."
        />
      )}
      <CardGrid>
        {data.map((library) => (
          <LibraryCard
            key={library.ItemId ?? library.Name}
            library={library}
            target={target}
            busy={busy}
            run={run}
          />
        ))}
      </CardGrid>
    </>
  );
}

function AllLibraries({ target, busy, run }: { target: AdminTarget; busy: boolean; run: RunAction }) {
  const styles = useStyles(makeAdminStyles);
  const { data: tasks } = useTasks(target, useLookedAt());
  const scan = tasks?.find(({ Key }) => Key === LIBRARY_SCAN_TASK_KEY);
  const isScanning = scan?.State === 'Running';
  const percent = scan?.CurrentProgressPercentage ?? 0;
  const start = async () => {
    if (isScanning) return;
    const success = 'The scan of all libraries started';
    await run('scan-all', target.api.scanAll, { success, icon: 'arrow.clockwise' });
  };
  return (
    <Card>
      <View style={styles.wrap}>
        <View style={WORDS}>
          <Text style={styles.name}>All libraries</Text>
          <Text style={styles.note}>
            {isScanning
              ? `Scanning · ${Math.round(percent)} %`
              : 'Finds new, changed and removed files in every library.'}
          </Text>
        </View>
        <Button
          variant="small"
          icon="arrow.clockwise"
          title={isScanning ? 'Scanning' : 'Scan all libraries'}
          // A button that is off would lose the remote's focus.
          disabled={isScanning && !isTV}
          loading={busy}
          onPress={start}
        />
      </View>
      {isScanning && <Bar value={percent / 100} label="Library scan progress" />}
    </Card>
  );
}
const WORDS = { flexGrow: 1, flexShrink: 1, flexBasis: 220 } as const;

const KINDS: Record<string, { label: string; icon: IconName } | undefined> = {
  movies: { label: 'Movies', icon: 'film' },
  tvshows: { label: 'Shows', icon: 'tv' },
  music: { label: 'Music', icon: 'music.note' },
  musicvideos: { label: 'Music videos', icon: 'video' },
  homevideos: { label: 'Home videos and photos', icon: 'photo' },
  boxsets: { label: 'Collections', icon: 'square.stack.3d.up' },
  books: { label: 'Books', icon: 'book' },
  playlists: { label: 'Playlists', icon: 'music.note.list' },
  mixed: { label: 'Mixed', icon: 'folder' },
};

const MODES: { value: RefreshMode; label: string; toast: string }[] = [
  { value: 'scan', label: 'Scan for new and changed files', toast: 'Scan' },
  { value: 'missing', label: 'Find missing metadata and images', toast: 'Metadata refresh' },
  { value: 'replace', label: 'Replace all metadata and images', toast: 'Full metadata refresh' },
];

type CardProps = {
  library: VirtualFolderInfo;
  target: AdminTarget;
  busy: (key: string) => boolean;
  run: RunAction;
};

function LibraryCard({ library, target, busy, run }: CardProps) {
  const styles = useStyles(makeAdminStyles);
  const [isAsking, setAsking] = useState(false);
  const { ItemId: id, Locations, RefreshStatus, RefreshProgress } = library;
  const name = library.Name ?? 'Library';
  const type = library.CollectionType || 'mixed';
  const { label, icon } = KINDS[type] ?? { label: type, icon: 'folder' };
  const key = `lib-${id}`;
  const refresh = async (mode: RefreshMode) => {
    if (!id) return;
    const what = MODES.find(({ value }) => value === mode)?.toast;
    const success = `${what} of ${name} started`;
    await run(key, () => target.api.refreshLibrary(id, mode), { success, icon: 'arrow.clockwise' });
  };
  return (
    <Card>
      <View style={styles.line}>
        <LeadingIcon name={icon} />
        <View style={styles.fill}>
          <Text numberOfLines={1} style={styles.name}>
            {name}
          </Text>
          <Text style={styles.note}>{joined(label, counted(Locations?.length ?? 0, 'folder'))}</Text>
        </View>
      </View>
      <View>
        {!Locations?.length && <Text style={styles.note}>No folders</Text>}
        {Locations?.map((path) => (
          <Text key={path} selectable={!isTV} numberOfLines={2} style={[styles.note, styles.mono]}>
            {path}
          </Text>
        ))}
      </View>
      {RefreshStatus === 'Active' && (
        <View style={styles.lines}>
          <Text style={styles.note}>{`Refreshing · ${Math.round(RefreshProgress ?? 0)} %`}</Text>
          <Bar value={(RefreshProgress ?? 0) / 100} label={`${name} refresh progress`} />
        </View>
      )}
      <WatchRow library={library} name={name} target={target} busy={busy} run={run} />
      <TvButtonRow style={styles.buttons}>
        <Button
          variant="smallTonal"
          icon="arrow.clockwise"
          title="Scan library"
          accessibilityLabel={`Scan ${name}`}
          loading={busy(key)}
          onPress={() => refresh('scan')}
        />
        <Button
          variant="smallTonal"
          title="Refresh metadata"
          accessibilityLabel={`Refresh metadata of ${name}`}
          onPress={() => setAsking(true)}
        />
      </TvButtonRow>
      <OptionSheet
        visible={isAsking}
        title={`Refresh ${name}`}
        options={MODES}
        selected={[]}
        onSelect={refresh}
        onClose={() => setAsking(false)}
      />
    </Card>
  );
}

function WatchRow({ library, name, target, busy, run }: CardProps & { name: string }) {
  const styles = useStyles(makeAdminStyles);
  const [wanted, setWanted] = useState<boolean | null>(null);
  const id = library.ItemId;
  const isOn = wanted ?? library.LibraryOptions?.EnableRealtimeMonitor ?? false;
  const isBusy = busy(`watch-${id}`);
  const watch = async (on: boolean) => {
    if (!id || isBusy) return;
    setWanted(on);
    await run(`watch-${id}`, () => target.api.setLibraryWatch(id, on), {
      success: `${name} ${on ? 'adds new files at once' : 'finds new files at the next scan'}, from the next scan of all libraries on`,
    });
    setWanted(null);
  };
  return (
    <Touchable
      kind="row"
      single={false}
      onPress={() => watch(!isOn)}
      accessibilityRole="switch"
      accessibilityLabel={`Watch ${name} for new files`}
      accessibilityState={{ checked: isOn }}
      style={styles.line}
    >
      <View style={styles.fill}>
        <Text style={styles.text}>Watch for new files</Text>
        <Text style={styles.note}>
          {isOn ? 'New files appear at once.' : 'New files appear after the next scan.'}
        </Text>
      </View>
      <SettingsSwitch value={isOn} onChange={watch} disabled={isBusy} label={`Watch ${name} for new files`} />
    </Touchable>
  );
}
