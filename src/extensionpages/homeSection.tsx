import { router } from 'expo-router';
import type { ComponentType } from 'react';
import { resolveHomeRow } from '@/extensions/manifest';
import { useExtensions } from '@/extensions/store';
import { pageHref } from '@/navigation/extensionLinks';
import { SectionBlock } from './pages/sectionBlock';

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
    <SectionBlock
      extId={extId}
      extensionName={name}
      section={row.section}
      mode="row"
      where="home"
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
