import { type Href, router } from 'expo-router';
import { payloadFromText } from '@/invites/inviteLink';
import { setIncomingInvite } from '@/invites/pending';
import { rewriteSystemPath, routePathOf } from '@/navigation/tabRoots';
import { takeIncomingLink } from '@/platform/incomingLink';

/** The router follows the address inside such a link, whoever made it. */
const WRAPPED = /^[^:]+:\/\/expo-development-client\/?\?(?:.*&)?url=([^&#]+)/i;

function unwrapped(link: string): string {
  const inner = WRAPPED.exec(link)?.[1];
  return inner ? unwrapped(decodeURIComponent(inner)) : link;
}

/**
 * The page for a password shows what its address says: a link from outside could show a trusted name there and
 * collect the password. Such a link leads to the entry of the server's address instead.
 */
function withoutLogin(link: string): string {
  const path = routePathOf(link)
    ?.replace(/\/\([^/]*\)/g, '')
    .replace(/\/{2,}/g, '/');
  if (!path) return link;
  const { pathname } = new URL(path, 'http://app');
  const [page, step] = decodeURIComponent(pathname).split('/').filter(Boolean);
  return (page === 'sign-in' || page === 'add-account') && step ? `/${page}` : link;
}

/** Where a link leads that the system hands to the app. */
export function redirectSystemPath({ path: link }: { path: string; initial: boolean }): string {
  try {
    const path = unwrapped(link);
    const invite = payloadFromText(path);
    if (invite) {
      setIncomingInvite(invite);
      return '/accept-invite';
    }
    return rewriteSystemPath(withoutLogin(path));
  } catch {
    return link;
  }
}

/** Follows the link that a browser tab was opened with, as the system's links are followed on a device. */
export function followIncomingLink(): void {
  const link = takeIncomingLink();
  const path = link && routePathOf(redirectSystemPath({ path: link, initial: true }));
  if (path) router.navigate(path as Href);
}
