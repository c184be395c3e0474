/** What a failure says, unless it tells an address or a key. */
export function safeText(failure: unknown, otherwise: string): string {
  const text = failure instanceof Error ? failure.message : '';
  return text && !/https?:|\/\/|token/i.test(text) ? text : otherwise;
}
