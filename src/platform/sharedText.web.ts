/** Nothing is shared with a browser tab: "/share?text=…" opens the same page. */
export function listenForShares(_onText: (text: string) => void): () => void {
  return () => {};
}
