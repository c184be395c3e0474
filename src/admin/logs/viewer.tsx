import { type ReactNode, useEffect, useState, useSyncExternalStore } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { describeError } from '@/accounts/errors';
import { useTabBottomPadding } from '@/browse/tabBar';
import { usePageParams } from '@/navigation/params';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { useStyles } from '@/theme/theme';
import { Button } from '@/ui/button';
import { FlashList } from '@/ui/flashList';
import { counted, formatBytes } from '@/ui/format';
import { OptionSheet } from '@/ui/optionSheet';
import { LoadingState } from '@/ui/skeletons';
import { EmptyState, ErrorState } from '@/ui/states';
import { TextField } from '@/ui/textField';
import { useAdminWide } from '../kit/layout';
import { AdminGate } from '../kit/page';
import { gap, length, makeAdminStyles } from '../kit/styles';
import { adminKeys } from '../live';
import type { AdminTarget } from '../useAdminAccess';
import { Block, LINE_HEIGHT, Lines } from './lines';
import { LogReader, type LogState } from './logReader';

/** Lines stand together, so that a list of a million of them is short; a TV's focus goes from one such block to the next. */
const BLOCK = isTV ? 8 : 25;
/** Beyond this, devices draw a list's rows in the wrong places, or not at all. */
const PART = 100_000;
const SEARCH_AFTER_MS = 250;
/** In screens before the end. */
const LOAD_AHEAD = 1.5;

export function AdminLogScreen() {
  const { serverId, name = '' } = usePageParams<{ serverId: string; name: string }>();
  const { title } = useStyles(makeAdminStyles);
  return (
    <AdminGate serverId={serverId} title={name}>
      {(target) => (
        <View style={styles.page}>
          {isTV && <Text style={[title, styles.title]}>{name}</Text>}
          <LogViewer key={name} target={target} name={name} />
        </View>
      )}
    </AdminGate>
  );
}

/** The text of one log file; another file needs a viewer of its own. */
export function LogViewer({ target, name }: { target: AdminTarget; name: string }) {
  const [reader] = useState(
    () => new LogReader((signal, onBytes) => target.api.openLog(name, signal, onBytes)),
  );
  useEffect(() => {
    void reader.load();
    return () => reader.close();
  }, [reader]);
  return <Log reader={reader} queryKey={[...adminKeys.logs(target), name]} />;
}

function Log({ reader, queryKey }: { reader: LogReader; queryKey: readonly string[] }) {
  const { note } = useStyles(makeAdminStyles);
  const log = useSyncExternalStore(reader.subscribe, reader.state);
  const load = () => void reader.load();
  const paddingBottom = useTabBottomPadding();
  const { height, gutter } = useLayout();
  // One text stands for one opening of the file.
  const [opened] = useState(() => String(Math.random()));
  const [part, setPart] = useState(0);
  if (!log.text)
    return log.error ? (
      <ErrorState error={log.error} onRetry={load} />
    ) : (
      <View style={styles.fill}>
        <LoadingState rows={8} />
        {log.received > 0 && (
          <Text style={[note, styles.centred]}>{`Loading · ${formatBytes(log.received)}`}</Text>
        )}
      </View>
    );
  const isSearch = log.query !== '';
  const first = isSearch ? 0 : part * PART;
  const lines = isSearch ? log.found.length : Math.min(PART, log.lines - first);
  const blocks = Array.from({ length: Math.ceil(lines / BLOCK) }, (_, at) => first + at * BLOCK);
  return (
    <View style={[styles.fill, isTV && { paddingRight: gutter - gap.padding }]}>
      <Toolbar reader={reader} log={log}>
        {!isSearch && log.lines > PART && <PartButton lines={log.lines} part={part} onSelect={setPart} />}
      </Toolbar>
      <FlashList
        key={isSearch ? 'found' : part}
        data={blocks}
        rowSize={BLOCK * LINE_HEIGHT * 3}
        drawDistance={height}
        keyExtractor={String}
        keyboardShouldPersistTaps="handled"
        maintainVisibleContentPosition={{ disabled: true }}
        onEndReached={isSearch || log.error ? undefined : load}
        onEndReachedThreshold={LOAD_AHEAD}
        contentContainerStyle={{ paddingBottom }}
        renderItem={({ item: from }) =>
          isSearch ? (
            <Lines lines={log.found.slice(from, from + BLOCK)} />
          ) : (
            <Block
              reader={reader}
              from={from}
              to={Math.min(first + lines, from + BLOCK)}
              queryKey={[...queryKey, opened]}
            />
          )
        }
        ListEmptyComponent={
          log.isSearching ? (
            <LoadingState rows={8} />
          ) : (
            <EmptyState
              icon="doc.text"
              title={isSearch ? 'No line contains this text.' : 'The file is empty.'}
            />
          )
        }
        ListFooterComponent={
          !isSearch && first + lines < log.lines ? (
            <View style={styles.footer}>
              <Button
                variant="smallTonal"
                title={partName(part + 1, log.lines)}
                onPress={() => setPart(part + 1)}
              />
            </View>
          ) : (
            <Footer log={log} onRetry={load} />
          )
        }
      />
    </View>
  );
}

const partName = (part: number, lines: number) =>
  `Lines ${part * PART + 1} to ${Math.min(lines, (part + 1) * PART)}`;

/** Which part of a very long log shows. */
function PartButton({
  lines,
  part,
  onSelect,
}: {
  lines: number;
  part: number;
  onSelect: (part: number) => void;
}) {
  const isWide = useAdminWide();
  const [isOpen, setOpen] = useState(false);
  const options = Array.from({ length: Math.ceil(lines / PART) }, (_, value) => ({
    value,
    label: partName(value, lines),
  }));
  return (
    <>
      <Button
        variant="smallTonal"
        icon="list.bullet"
        title={partName(part, lines)}
        containerStyle={!isWide && styles.start}
        onPress={() => setOpen(true)}
      />
      <OptionSheet
        visible={isOpen}
        title="Lines"
        options={options}
        selected={[part]}
        onSelect={onSelect}
        onClose={() => setOpen(false)}
      />
    </>
  );
}

function Toolbar({ reader, log, children }: { reader: LogReader; log: LogState; children: ReactNode }) {
  const { note } = useStyles(makeAdminStyles);
  const isWide = useAdminWide();
  const [text, setText] = useState('');
  useEffect(() => {
    const timer = setTimeout(() => reader.search(text.trim()), SEARCH_AFTER_MS);
    return () => clearTimeout(timer);
  }, [reader, text]);
  return (
    <View style={[styles.toolbar, isWide && styles.wideToolbar]}>
      <View style={isWide && styles.search}>
        <TextField
          label="Search in the log"
          labelShown={false}
          placeholder="Search in the log"
          value={text}
          onChangeText={setText}
          autoCapitalize="none"
          autoCorrect={false}
          returnKeyType="search"
        />
      </View>
      <Text accessibilityLiveRegion="polite" style={note}>
        {statusOf(log)}
      </Text>
      {!log.isWhole && (
        <Button
          variant="smallTonal"
          title="Load the whole file"
          containerStyle={!isWide && styles.start}
          loading={log.isLoading}
          onPress={() => void reader.load(true)}
        />
      )}
      {children}
    </View>
  );
}

function statusOf({ query, found, lines, bytes, size, isWhole }: LogState): string {
  if (query) return `${counted(found.length, 'line')} found${isWhole ? '' : ' in the loaded part'}`;
  const loaded = size ? `${formatBytes(bytes)} of ${formatBytes(size)}` : formatBytes(bytes);
  return `${lines} lines · ${loaded}${isWhole ? '' : ' loaded'}`;
}

function Footer({ log, onRetry }: { log: LogState; onRetry: () => void }) {
  const { note } = useStyles(makeAdminStyles);
  if (log.error)
    return (
      <View style={styles.footer}>
        <Text style={note}>{`${describeError(log.error).title}. The rest of the file did not load.`}</Text>
        <Button variant="smallTonal" title="Retry" icon="arrow.clockwise" onPress={onRetry} />
      </View>
    );
  const text = log.isLoading ? 'Loading' : log.isWhole && !log.query ? 'End of file' : null;
  return text && <Text style={[note, styles.footer, styles.centred]}>{text}</Text>;
}

const styles = StyleSheet.create({
  page: { flex: 1, paddingHorizontal: length(0, 28) },
  /** A TV has no header. */
  title: { marginHorizontal: gap.padding },
  fill: { flex: 1, minWidth: 0 },
  centred: { textAlign: 'center' },
  start: { alignSelf: 'flex-start' },
  toolbar: { gap: gap.items, padding: gap.padding },
  wideToolbar: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center' },
  search: { flexGrow: 1, flexBasis: length(260, 480) },
  footer: { alignItems: 'center', gap: gap.lines, padding: gap.padding },
});
