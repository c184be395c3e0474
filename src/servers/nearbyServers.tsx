import { type Ref, useEffect, useRef } from 'react';
import { ActivityIndicator, Text, View } from 'react-native';
import { sameServerId } from '@/accounts/addresses';
import { byAlphabet } from '@/basics/alphabet';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, radius, sizes, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { focusView } from '@/tvfocus/engine';
import { useTvRemote } from '@/tvfocus/remote';
import { Icon } from '@/ui/icon';
import { Chevron } from '@/ui/settingsRows';
import { ROW_ICON } from '@/ui/settingsStyles';
import { isLit, Touchable } from '@/ui/touchable';
import type { DiscoveryPhase, DiscoveryState } from './discoveryState';
import type { FoundServer } from './foundServers';
import { LanAccessHelp, LanPrimerCard } from './lanCards';

const isSaved = ({ id }: FoundServer, savedIds: readonly string[]): boolean =>
  savedIds.some((saved) => sameServerId(saved, id));

/** What is new comes first. */
const sortForList = (servers: readonly FoundServer[], savedIds: readonly string[]): FoundServer[] =>
  [...servers].sort(
    (a, b) => Number(isSaved(a, savedIds)) - Number(isSaved(b, savedIds)) || byAlphabet(a.name, b.name),
  );

const LINES: Partial<Record<DiscoveryPhase, string>> = {
  prompt: 'Answer the system prompt to find servers.',
  searching: 'Searching…',
  paused: 'Tap the search button to find servers on this network.',
  done: 'No servers found. Make sure you are on the same network as the server.',
};

/** On a TV the first server found is one press away, unless the viewer went on by then, or types an address. */
function useFirstFound(isFound: boolean, isTyped: boolean) {
  const row = useRef<View>(null);
  const keyed = useRef(false);
  useTvRemote(true, () => {
    keyed.current = true;
  });
  // A keyboard's letters are no keys of the remote.
  useEffect(() => {
    if (isTyped) keyed.current = true;
  }, [isTyped]);
  useEffect(() => {
    if (isTV && isFound && !keyed.current) focusView(row.current);
  }, [isFound]);
  return row;
}

type NearbyServersProps = {
  discovery: DiscoveryState;
  savedIds: readonly string[];
  /** Somebody has changed the address above. */
  isTyped: boolean;
  onChoose: (server: FoundServer) => void;
};

/** The servers of the local network, as the search finds them. */
export function NearbyServers({ discovery, savedIds, isTyped, onChoose }: NearbyServersProps) {
  const { phase, servers, lan, allow, skip, openSettings } = discovery;
  const styles = useStyles(makeStyles);
  const firstRow = useFirstFound(servers.length > 0, isTyped);
  if (phase === 'off') return null;
  if (phase === 'primer') return <LanPrimerCard onContinue={allow} onSkip={skip} />;
  const isShutOut = lan === 'denied' && !servers.length;
  return (
    <View style={styles.section}>
      <Header discovery={discovery} />
      {isShutOut && <LanAccessHelp onOpenSettings={openSettings} />}
      {!isShutOut && (
        <View style={styles.group}>
          {sortForList(servers, savedIds).map((server, at) => (
            <View key={server.id}>
              {at > 0 && <View style={styles.separator} />}
              <ServerRow
                ref={at === 0 ? firstRow : undefined}
                server={server}
                saved={isSaved(server, savedIds)}
                onPress={() => onChoose(server)}
              />
            </View>
          ))}
          {!servers.length && (
            <Text accessibilityLiveRegion="polite" style={styles.line}>
              {LINES[phase]}
            </Text>
          )}
        </View>
      )}
    </View>
  );
}

function Header({ discovery: { phase, refresh } }: { discovery: DiscoveryState }) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const title = 'Servers on this network';
  return (
    <View style={styles.header}>
      <Text accessibilityRole="header" accessibilityLabel={title} style={styles.title}>
        {title.toUpperCase()}
      </Text>
      <View style={styles.headerEnd}>
        {phase === 'searching' || phase === 'prompt' ? (
          <ActivityIndicator size="small" color={c.text3} accessibilityLabel="Searching" />
        ) : (
          <Touchable
            kind="icon"
            radius={radius.pill}
            hitSlop={8}
            onPress={refresh}
            accessibilityRole="button"
            accessibilityLabel="Search again"
            style={styles.again}
          >
            <Icon name="arrow.clockwise" size={isTvModern ? u(26) : scaled(iconSize.sm)} color={c.text2} />
          </Touchable>
        )}
      </View>
    </View>
  );
}

type ServerRowProps = { server: FoundServer; saved: boolean; onPress: () => void; ref?: Ref<View> };

function ServerRow({ server: { name, version, address }, saved, onPress, ref }: ServerRowProps) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const detail = version ? `Jellyfin ${version} · ${address}` : address;
  return (
    <Touchable
      ref={ref}
      kind="row"
      onPress={onPress}
      accessibilityRole="button"
      accessibilityLabel={`${name}${saved ? ', saved' : ''}. ${detail}`}
      accessibilityHint="Uses this server"
      style={(state) => [styles.row, isLit(state) && styles.lit]}
    >
      <Icon name="server.rack" size={ROW_ICON} color={c.accent} />
      <View style={styles.texts}>
        <View style={styles.nameLine}>
          <Text numberOfLines={1} style={styles.name}>
            {name}
          </Text>
          {saved && <Text style={styles.badge}>Saved</Text>}
        </View>
        <Text numberOfLines={2} style={styles.detail}>
          {detail}
        </Text>
      </View>
      <Chevron />
    </Touchable>
  );
}

const gap = isTvModern ? u(20) : scaled(spacing.md);
const inset = isTvModern ? u(24) : scaled(spacing.lg);
const rowHeight = isTvModern ? u(104) : scaled(sizes.rowMedia + 4);

const makeStyles = createStyles(({ scheme, c }) => ({
  // Room for two servers, so that nothing above moves when they appear.
  section: { width: '100%', gap: spacing.sm, minHeight: 2 * rowHeight + scaled(sizes.iconButtonDense) },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingLeft: inset,
  },
  headerEnd: {
    width: scaled(sizes.iconButtonDense),
    height: scaled(sizes.iconButtonDense),
    alignItems: 'center',
    justifyContent: 'center',
  },
  again: {
    width: scaled(sizes.iconButtonDense),
    height: scaled(sizes.iconButtonDense),
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
  },
  title: isTvModern
    ? { ...tvFont(tvm.type.eyebrow), color: c.text3 }
    : { ...font(type.footnote), letterSpacing: 0.4, color: c.text2 },
  group: {
    overflow: 'hidden',
    backgroundColor: c.surface,
    borderRadius: isTvModern ? u(20) : scaled(radius.lg),
    borderCurve: 'continuous',
    // On a white page a white card has only its edge.
    ...(scheme === 'light' && { borderWidth: 1, borderColor: c.separator }),
  },
  separator: { height: sizes.hairline, marginLeft: inset, backgroundColor: c.separator },
  line: {
    ...(isTvModern ? tvFont(tvm.type.tileMeta) : font(type.footnote)),
    color: c.text2,
    paddingHorizontal: inset,
    paddingVertical: scaled(spacing.lg),
  },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap,
    minHeight: rowHeight,
    paddingHorizontal: inset,
    paddingVertical: scaled(spacing.sm),
  },
  lit: { backgroundColor: c.surface3 },
  texts: { flex: 1, gap: spacing.xxs },
  nameLine: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  name: {
    ...(isTvModern ? { ...tvFont(tvm.type.body), fontWeight: '600' } : font(type.headline)),
    color: c.text,
    flexShrink: 1,
  },
  badge: {
    ...(isTvModern ? tvFont(tvm.type.tileMeta) : font(type.caption1)),
    fontWeight: '600',
    color: c.text2,
    backgroundColor: c.surface3,
    borderRadius: radius.pill,
    paddingHorizontal: scaled(spacing.sm),
    paddingVertical: 1,
    overflow: 'hidden',
  },
  detail: {
    ...(isTvModern ? tvFont(tvm.type.tileMeta, { tabular: true }) : font(type.footnote, { tabular: true })),
    color: c.text2,
  },
}));
