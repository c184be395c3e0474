import { fromBase64Url, toBase64Url } from '@/basics/base64Url';

export const toLinkText = (text: string): string => toBase64Url(new TextEncoder().encode(text));

/** Null unless every character and every byte is right: nothing is guessed or replaced. */
export function fromLinkText(encoded: string): string | null {
  const bytes = fromBase64Url(encoded);
  try {
    return bytes && new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes);
  } catch {
    return null;
  }
}
