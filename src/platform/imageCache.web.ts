// The browser looks after its own pictures.
export function clearImageMemory(): void {}
export async function clearImages(): Promise<void> {}
