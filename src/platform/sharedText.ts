import { requireOptionalNativeModule } from 'expo';

type QuorvaneShare = {
  /** What the app was started with. Given once. */
  takeInitialShare(): string | null | undefined;
  addListener(event: 'onShare', listener: (shared: { text: string }) => void): { remove(): void };
};

const quorvaneShare = requireOptionalNativeModule<QuorvaneShare>('QuorvaneShare');

/** Hands over each text that another app shares with this one. */
export function listenForShares(onText: (text: string) => void): () => void {
  if (!quorvaneShare) return () => {};
  try {
    const text = quorvaneShare.takeInitialShare();
    // The page that shows it needs the others to be there.
    if (text) setTimeout(() => onText(text), 0);
  } catch {}
  const subscription = quorvaneShare.addListener('onShare', ({ text }) => onText(text));
  return () => subscription.remove();
}
