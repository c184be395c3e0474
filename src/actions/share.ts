import { shareSheet } from '@/platform/share';
import { toastWarning } from '@/ui/toast';

export type ShareResult = 'shared' | 'dismissed' | 'failed';

export async function shareText(message: string, title: string): Promise<ShareResult> {
  try {
    return await shareSheet({ message, title }, { subject: title, dialogTitle: title });
  } catch {
    return 'failed';
  }
}

export async function shareLink(url: string, title: string): Promise<void> {
  if ((await shareText(url, title)) === 'failed') toastWarning('Could not share the link');
}
