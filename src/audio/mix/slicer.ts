export type SliceOptions = {
  /** Lets the event loop run, and resolves afterwards. */
  pause(): Promise<void>;
  /** Is the work no longer wanted? */
  stopped?(): boolean;
  sliceMs?: number;
};

/** Cuts long work into slices, between which the screen gets its turn. */
export class Slicer {
  private since = performance.now();

  constructor(private readonly options: SliceOptions) {}

  /** To be asked once in each round of a loop; true when the work must stop. */
  async step(): Promise<boolean> {
    const { pause, stopped, sliceMs = 8 } = this.options;
    if (performance.now() - this.since < sliceMs) return false;
    await pause();
    this.since = performance.now();
    return stopped?.() ?? false;
  }
}
