import { getApi } from '@/accounts/client';
import { useSessionStore } from '@/accounts/session';
import { installFromInvite } from '@/extensions/install/request';
import { takeExtensionOffer } from './extensionOffer';
import { cleanExpiredInvites } from './inviteUsers';

const FIRST_CLEAN_MS = 5000;
const CLEAN_EVERY_MS = 6 * 3_600_000;
/** Home has come up by then. */
const OFFER_AFTER_MS = 600;

function clean(): void {
  const { session } = useSessionStore.getState();
  if (session) void cleanExpiredInvites(getApi(session.serverUrl, session.key), session.serverId);
}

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
