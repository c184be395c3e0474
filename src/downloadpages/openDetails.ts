import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useSession } from '@/accounts/session';
import { useOpenItem } from '@/navigation/openItem';

/** Null without an account: pages of items need one. */
export function useOpenDetails(): ((item: BaseItemDto) => void) | null {
  const isSignedIn = useSession() !== null;
  const openItem = useOpenItem();
  return isSignedIn ? openItem : null;
}
