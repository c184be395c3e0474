import type { ExtensionItemAction } from './format/calls';
import type { InstalledExtension } from './records';

type Placed = { id: string; order: number; ext: InstalledExtension };
export type PlannedContribution = Placed &
  ({ kind: 'itemAction'; action: ExtensionItemAction } | { kind: 'homeSection'; sectionId: string });

/** What the extensions add to menus and to Home. Those installed first come first. */
export function plannedContributions(list: readonly InstalledExtension[]): PlannedContribution[] {
  const enabled = list.filter((ext) => ext.enabled).sort((a, b) => a.installedAt - b.installedAt);
  return enabled.flatMap((ext, position) => {
    const { id, contributes } = ext.manifest;
    const actions = (contributes.itemActions ?? []).map(
      (action, index): PlannedContribution => ({
        kind: 'itemAction',
        id: `ext.${id}.${action.id}`,
        order: 60 + 5 * position + index / 100,
        ext,
        action,
      }),
    );
    const sections = (contributes.homeSections ?? []).map(
      (section, index): PlannedContribution => ({
        kind: 'homeSection',
        id: `ext.${id}.${section.id}`,
        order: 45 + position + index / 10,
        ext,
        sectionId: section.id,
      }),
    );
    return [...actions, ...sections];
  });
}
