import * as Clipboard from 'expo-clipboard';

/** Whether the clipboard took the text. */
export const writeClipboard = (text: string): Promise<boolean> =>
  Clipboard.setStringAsync(text).catch(() => false);

/** Null when it holds no text, or won't tell. */
export const readClipboard = (): Promise<string | null> =>
  Clipboard.getStringAsync().then(
    (text) => text || null,
    () => null,
  );
