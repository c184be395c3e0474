import * as Clipboard from 'expo-clipboard';

/** Rejects when the clipboard refuses. */
export async function writeClipboard(text: string): Promise<void> {
  if (!(await Clipboard.setStringAsync(text))) throw new Error('The clipboard did not take the text.');
}

export const readClipboard = (): Promise<string> => Clipboard.getStringAsync();
