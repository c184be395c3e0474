import { EmptyState } from '@/ui/states';

/** Stands at the address of a page that is still to be built. */
export function NotHereYet() {
  return <EmptyState icon="clock" title="Not here yet" message="This page is still to come." />;
}

/** What the menus leave out until its first page is built: tabs by their group, other entries by their key. */
export const NOT_HERE_YET: ReadonlySet<string> = new Set(['(music)', '(search)', '(live)', 'settings']);
