import { itemContext, whileSignedIn } from '@/extensions/context';
import { type PlannedContribution, plannedContributions } from '@/extensions/contributions';
import { runFlow } from '@/extensions/flows/flow';
import type { ExtensionManifest } from '@/extensions/format/manifest';
import { loadItemFacts, needsItemFacts } from '@/extensions/itemFacts';
import { matchesWhen } from '@/extensions/matching';
import { type ExtensionsState, extensionsState, getExtension, useExtensions } from '@/extensions/store';
import { type ItemActionContext, itemActions } from '@/registry/itemActions';
import { isIconName } from '@/ui/iconNames';

// The item menu shows what extensions add like anything else.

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

/**
 * Manifests are replaced, never changed in place: the same ones have the same entries. What is allowed is looked up when an
 * entry shows or runs.
 */
const manifestsOf = ({ list }: ExtensionsState) => list.flatMap((ext) => (ext.enabled ? ext.manifest : []));

let registered: ExtensionManifest[] = [];
let removals: (() => void)[] = [];

function syncRegistrations(): void {
  const manifests = manifestsOf(extensionsState());
  if (manifests.length === registered.length && manifests.every((one, at) => one === registered[at])) return;
  registered = manifests;
  for (const remove of removals) remove();
  removals = plannedContributions(extensionsState().list).flatMap((planned) =>
    planned.kind === 'itemAction' ? registerAction(planned) : [],
  );
}

/** Follows what is installed, for as long as the app runs. */
export function followContributions(): void {
  syncRegistrations();
  useExtensions.subscribe(syncRegistrations);
}
