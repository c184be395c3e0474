import { router } from 'expo-router';
import { getApi } from '@/accounts/client';
import { useSessionStore } from '@/accounts/session';
import { installFromInvite } from '@/extensions/install/request';
import { desktop } from '@/platform/desktop';
import { takeExtensionOffer } from './extensionOffer';
import { payloadFromText } from './inviteLink';
import { cleanExpiredInvites } from './inviteUsers';
import { setIncomingInvite } from './pending';

const FIRST_CLEAN_MS = 5000;
const CLEAN_EVERY_MS = 6 * 3_600_000;
/** Home has come up by then. */
const OFFER_AFTER_MS = 600;

function clean(): void {
  const { session } = useSessionStore.getState();
  if (session) void cleanExpiredInvites(getApi(session.serverUrl, session.key), session.serverId);
}

/** Those that a desktop's window was opened with. */
export const openInviteLinks = (): (() => void) | undefined =>
  desktop?.takeLinks((link) => {
    const payload = payloadFromText(link);
    if (!payload) return;
    setIncomingInvite(payload);
    router.push('/accept-invite');
  });

/** With each account that signs in. */
export function startInviteServices(): () => void {
  const first = setTimeout(clean, FIRST_CLEAN_MS);
  const later = setInterval(clean, CLEAN_EVERY_MS);
  const offer = setTimeout(() => {
    const urls = takeExtensionOffer();
    if (urls.length) installFromInvite(urls).catch(() => {});
  }, OFFER_AFTER_MS);
  return () => {
    clearTimeout(first);
    clearInterval(later);
    clearTimeout(offer);
  };
}
