/** So long a test waits for what must come. On a busy machine all takes many times as long; whoever is right loses none. */
export const PATIENCE_MS = 20_000;
