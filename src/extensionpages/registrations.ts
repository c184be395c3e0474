import type { ComponentType } from 'react';
import { itemContext, whileSignedIn } from '@/extensions/context';
import { type PlannedContribution, plannedContributions } from '@/extensions/contributions';
import { runFlow } from '@/extensions/flows/flow';
import type { ExtensionManifest } from '@/extensions/format/manifest';
import { loadItemFacts, needsItemFacts } from '@/extensions/itemFacts';
import { matchesWhen } from '@/extensions/matching';
import { type ExtensionsState, extensionsState, getExtension, useExtensions } from '@/extensions/store';
import { homeSections } from '@/registry/homeSections';
import { type ItemActionContext, itemActions } from '@/registry/itemActions';
import { isIconName } from '@/ui/iconNames';

// The item menu and Home show what extensions add like anything else.

function registerAction({ id, order, ext, action }: PlannedContribution & { kind: 'itemAction' }) {
  const { title, icon, destructive, when } = action;
  const loadFacts = needsItemFacts(action) ? loadItemFacts : undefined;
  const current = () => getExtension(ext.manifest.id) ?? ext;
  const scopeOf = ({ item, facts }: ItemActionContext) => itemContext(current(), item, facts);
  return itemActions.register({
    id,
    order,
    title,
    icon: icon && isIconName(icon) ? icon : 'square.grid.2x2',
    destructive,
    loadFacts,
    when(context) {
      const { libraryName, path } = scopeOf(context);
      const { Type: type, MediaType: mediaType } = context.item;
      return matchesWhen(when, { type, mediaType, libraryName, path });
    },
    async run(context) {
      const isSame = whileSignedIn();
      // A quick hand is faster than the server.
      const facts = context.facts ?? (await loadFacts?.(context.item.Id ?? ''));
      if (isSame()) await runFlow(current(), action, { item: scopeOf({ ...context, facts }) });
    },
  });
}

type RowOf = (extId: string, rowId: string) => ComponentType;

/**
 * Manifests are replaced, never changed in place: the same ones have the same entries. What is allowed is looked up when an
 * entry shows or runs.
 */
const manifestsOf = ({ list }: ExtensionsState) => list.flatMap((ext) => (ext.enabled ? ext.manifest : []));

let registered: ExtensionManifest[] = [];
let removals: (() => void)[] = [];

function syncRegistrations(rowOf: RowOf): void {
  const manifests = manifestsOf(extensionsState());
  if (manifests.length === registered.length && manifests.every((one, at) => one === registered[at])) return;
  registered = manifests;
  for (const remove of removals) remove();
  removals = plannedContributions(extensionsState().list).map((planned) =>
    planned.kind === 'itemAction'
      ? registerAction(planned)
      : homeSections.register({ ...planned, component: rowOf(planned.ext.manifest.id, planned.sectionId) }),
  );
}

/** Follows what is installed, for as long as the app runs. `rowOf` gives the component of a row of Home. */
export function followContributions(rowOf: RowOf): void {
  syncRegistrations(rowOf);
  useExtensions.subscribe(() => syncRegistrations(rowOf));
}
