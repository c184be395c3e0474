// A browser moves the page out of its keyboard's way by itself.
export function onKeyboard(_listener: { shown(screenY: number): void; hidden(): void }): () => void {
  return () => {};
}
