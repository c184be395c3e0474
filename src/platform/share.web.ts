import type { ShareContent, ShareOptions } from './share';

export async function shareSheet(
  content: ShareContent,
  _options?: ShareOptions,
): Promise<'shared' | 'dismissed'> {
  if (!navigator.share) throw new Error('This browser cannot share.');
  try {
    await navigator.share({ text: content.message, title: content.title });
    return 'shared';
  } catch (error) {
    if ((error as Error).name === 'AbortError') return 'dismissed';
    throw error;
  }
}
