// The browser looks after its own pictures.
export function clearImageMemory(): void {}
