import { storage } from '@/accounts/stores';
import { showAlert } from '@/platform/alert';
import { mayNotify, mustAskForNotifications, requestNotifications } from '@/platform/notifications';

const KEY = 'downloads.notifications-asked';

/** Before the first download, and never again. */
export async function askToNotify(): Promise<void> {
  try {
    if (!mustAskForNotifications() || storage.getString(KEY) === '1') return;
    storage.set(KEY, '1');
    if (await mayNotify()) return;
    showAlert('Download notifications', 'Allow notifications to see download progress', [
      { text: 'Not now', style: 'cancel' },
      { text: 'Continue', onPress: () => void requestNotifications().catch(() => {}) },
    ]);
  } catch {
    // The download goes on without them.
  }
}
