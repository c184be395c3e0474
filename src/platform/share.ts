import { Share } from 'react-native';

export type ShareContent = { message: string; title?: string };
export type ShareOptions = { subject?: string; dialogTitle?: string };

/** Rejects when nothing can share. */
export async function shareSheet(
  content: ShareContent,
  options?: ShareOptions,
): Promise<'shared' | 'dismissed'> {
  const { action } = await Share.share(content, options);
  return action === Share.dismissedAction ? 'dismissed' : 'shared';
}
