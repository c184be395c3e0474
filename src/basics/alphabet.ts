let alphabet: Intl.Collator | undefined;

/**
 * The order of two names. For each `localeCompare` Android would make anew all that it needs to know of the alphabet, which
 * holds a long list up for seconds.
 */
export function byAlphabet(name: string | null | undefined, other: string | null | undefined): number {
  alphabet ??= new Intl.Collator();
  return alphabet.compare(name ?? '', other ?? '');
}
