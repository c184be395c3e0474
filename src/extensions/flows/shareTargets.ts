import type { ShareTarget } from '../format/calls';
import { findLink, matchesHosts } from '../matching';
import type { InstalledExtension } from '../records';
import { type FlowResult, runFlow } from './flow';

export type TargetOfExtension = { ext: InstalledExtension; target: ShareTarget };

/** The link in a text, and who takes links of its site. */
export function shareTargetsFor(
  text: string,
  installed: readonly InstalledExtension[],
): { link: string | null; targets: TargetOfExtension[] } {
  const link = findLink(text);
  if (!link) return { link, targets: [] };
  const targets = installed.flatMap((ext) =>
    (ext.enabled ? (ext.manifest.contributes.shareTargets ?? []) : [])
      .filter(({ hosts }) => matchesHosts(link, hosts))
      .map((target) => ({ ext, target })),
  );
  return { link, targets };
}

export const runShareTarget = (
  ext: InstalledExtension,
  target: ShareTarget,
  url: string,
): Promise<FlowResult> => runFlow(ext, target, { share: { url } });
