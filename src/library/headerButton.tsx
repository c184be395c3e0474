import { router } from 'expo-router';
import { useReplacedTab } from '@/navigation/placement';
import { tabRootHref } from '@/navigation/tabRoots';
import { TAB_INFO } from '@/navigation/tabs';
import { HeaderPill } from '@/ui/headerPill';

/** Home's way to the libraries, while an extension's page stands in their tab. */
export function LibraryHeaderButton() {
  if (useReplacedTab() !== '(library)') return null;
  const { icon, title } = TAB_INFO['(library)'];
  return (
    <HeaderPill
      icon={icon}
      label={title}
      hint="Opens your libraries"
      onPress={() => router.push(tabRootHref('library', '(library)'))}
    />
  );
}
