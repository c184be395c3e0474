import { type Href, router } from 'expo-router';
import { payloadFromText } from '@/invites/inviteLink';
import { setIncomingInvite } from '@/invites/pending';
import { rewriteSystemPath, routePathOf } from '@/navigation/tabRoots';
import { takeIncomingLink } from '@/platform/incomingLink';

/** Where a link leads that the system hands to the app. */
export function redirectSystemPath({ path }: { path: string; initial: boolean }): string {
  try {
    const invite = payloadFromText(path);
    if (invite) {
      setIncomingInvite(invite);
      return '/accept-invite';
    }
    return rewriteSystemPath(path);
  } catch {
    return path;
  }
}

/** Follows the link that a browser tab was opened with, as the system's links are followed on a device. */
export function followIncomingLink(): void {
  const link = takeIncomingLink();
  const path = link && routePathOf(redirectSystemPath({ path: link, initial: true }));
  if (path) router.navigate(path as Href);
}
