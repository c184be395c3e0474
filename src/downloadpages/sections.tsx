import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import Animated from 'react-native-reanimated';
import { confirmDestructive } from '@/actions/confirm';
import { downloads, removeServerDownloads } from '@/downloader/downloads';
import type { ExtensionSection, ServerSection } from '@/downloads/lists';
import type { DownloadRecord } from '@/downloads/records';
import { useExtensions } from '@/extensions/store';
import { useServerNames } from '@/home/serverNames';
import { titleLines } from '@/theme/layout';
import { font } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { radius, spacing, type } from '@/theme/tokens';
import { Touchable } from '@/ui/touchable';
import { ExtensionRow } from './extensionRow';
import { GroupRow } from './groupRow';
import { ProgressRow } from './progressRow';
import { MOVE } from './softRow';
import { serverQuestion } from './texts';

type Link = { text: string; label?: string; danger?: boolean; onPress(): void };
type SectionProps = { title: string; link?: Link | false; children: ReactNode };

/** A titled card of rows. */
function Section({ title, link, children }: SectionProps) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  return (
    <Animated.View layout={MOVE} style={styles.section}>
      <View style={styles.head}>
        <Text accessibilityRole="header" numberOfLines={titleLines()} style={styles.title}>
          {title}
        </Text>
        {link && (
          <Touchable
            hitSlop={spacing.md}
            accessibilityRole="button"
            accessibilityLabel={link.label ?? link.text}
            onPress={link.onPress}
          >
            <Text style={[styles.link, { color: link.danger ? c.danger : c.accent }]}>{link.text}</Text>
          </Touchable>
        )}
      </View>
      <View style={styles.card}>{children}</View>
    </Animated.View>
  );
}

/** In a longer list hundreds of rows would move whenever one goes. */
const MOST_MOVING = 30;

/** `shown`: how many of the rows to draw for now. */
type Shown = { shown: number };

export function InProgress({ records, shown }: { records: readonly DownloadRecord[] } & Shown) {
  const isStopped = records.every(({ state }) => state === 'paused' || state === 'failed');
  const link = isStopped
    ? { text: 'Resume all', onPress: () => void downloads.resumeAll() }
    : { text: 'Pause all', onPress: () => void downloads.pauseAll() };
  return (
    <Section title={`IN PROGRESS · ${records.length}`} link={link}>
      {records.slice(0, shown).map((record, at) => (
        <ProgressRow
          key={record.itemId}
          record={record}
          last={at === records.length - 1}
          moves={records.length <= MOST_MOVING}
        />
      ))}
    </Section>
  );
}

/** What is on the device from one server. With a title of its own it isn't the only one, or not the one signed in to. */
export function ServerDownloads({
  section,
  titled,
  shown,
}: { section: ServerSection; titled: boolean } & Shown) {
  const { serverId, active, groups, count } = section;
  const name = useServerNames()(serverId);
  const removeAll = async () => {
    if (await confirmDestructive(...serverQuestion(name, section))) await removeServerDownloads(serverId);
  };
  return (
    <Section
      title={`${titled ? name.toUpperCase() : 'ON THIS DEVICE'} · ${count}`}
      link={
        titled &&
        !active && {
          text: 'Delete',
          label: `Delete the downloads of ${name}`,
          danger: true,
          onPress: () => void removeAll(),
        }
      }
    >
      {groups.slice(0, shown).map((group, at) => (
        <GroupRow
          key={group.id}
          group={group}
          last={at === groups.length - 1}
          moves={groups.length <= MOST_MOVING}
        />
      ))}
    </Section>
  );
}

export function ExtensionDownloads({ section, shown }: { section: ExtensionSection } & Shown) {
  const { extId, records, count } = section;
  const installed = useExtensions(({ list }) => list).find(({ manifest }) => manifest.id === extId);
  const name = installed?.manifest.name ?? 'Removed extension';
  return (
    <Section title={`${name.toUpperCase()} · ${count}`}>
      {records.slice(0, shown).map((record, at) => (
        <ExtensionRow
          key={record.itemId}
          record={record}
          last={at === records.length - 1}
          moves={records.length <= MOST_MOVING}
        />
      ))}
    </Section>
  );
}

const makeStyles = createStyles(({ c }) => ({
  section: { gap: spacing.sm },
  head: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: spacing.lg,
    paddingHorizontal: spacing.lg,
  },
  title: { ...font(type.footnote), flexShrink: 1, letterSpacing: 0.4, color: c.text2 },
  link: { ...font(type.subheadline), fontWeight: '600' },
  card: { borderRadius: radius.lg, overflow: 'hidden', backgroundColor: c.surface },
}));
