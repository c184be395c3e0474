import { router } from 'expo-router';
import type { ComponentType } from 'react';
import { Text, View } from 'react-native';
import { RowHeader } from '@/browse/rowHeader';
import type { PageSection } from '@/extensions/format/pages';
import { resolveHomeRow } from '@/extensions/manifest';
import { useExtensions } from '@/extensions/store';
import { pageHref } from '@/navigation/extensionLinks';
import { useLayout } from '@/theme/layout';
import { font } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { type } from '@/theme/tokens';
import { tvFont, tvm } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { EntryRow } from './entryRow';
import { useFeedSection } from './feeds';

type HomeSectionProps = { extId: string; rowId: string };

/** A row of Home that an extension fills; nothing while it is off. */
function ExtensionHomeSection({ extId, rowId }: HomeSectionProps) {
  const ext = useExtensions(({ list }) => list.find(({ manifest }) => manifest.id === extId));
  const row = ext?.enabled ? resolveHomeRow(ext.manifest, rowId) : null;
  if (!ext || !row) return null;
  const { name, schemaVersion } = ext.manifest;
  // The first version of extensions knew no pages.
  const openPage = () => router.push(pageHref('(home)', extId, row.page.id));
  return (
    <Section
      extId={extId}
      extensionName={name}
      section={row.section}
      onSeeAll={schemaVersion === 2 ? openPage : undefined}
    />
  );
}

const known = new Map<string, ComponentType>();

/** The same component each time: a row that is registered anew keeps what it shows. */
export function homeRowOf(extId: string, rowId: string): ComponentType {
  const key = `${extId}\0${rowId}`;
  const Row = known.get(key) ?? (() => <ExtensionHomeSection extId={extId} rowId={rowId} />);
  known.set(key, Row);
  return Row;
}

type SectionProps = { extId: string; extensionName: string; section: PageSection; onSeeAll?(): void };

/** Takes no room before it has something to show. */
function Section({ extId, extensionName, section, onSeeAll }: SectionProps) {
  const { title, shape, feed, refreshSeconds } = section;
  const { rows, status } = useFeedSection({ extId, feed, refreshSeconds });
  if (rows.length)
    return <EntryRow extId={extId} title={title} rows={rows} shape={shape} onSeeAll={onSeeAll} />;
  return status === 'error' ? <FailedSection title={title} extensionName={extensionName} /> : null;
}

function FailedSection({ title, extensionName }: { title: string; extensionName: string }) {
  const styles = useStyles(makeStyles);
  const { gutter, sectionGap } = useLayout();
  return (
    <View style={{ marginTop: sectionGap }}>
      <RowHeader title={title} />
      <Text
        style={[styles.note, { marginHorizontal: gutter }]}
      >{`${extensionName} is not available now.`}</Text>
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  note: { ...(isTvModern ? tvFont(tvm.type.tileMeta) : font(type.footnote)), color: c.text2 },
}));
