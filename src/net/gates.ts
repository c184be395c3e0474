/** Lets only the newest of several started tasks apply its result. */
export type Gate = {
  begin(): number;
  current(token: number): boolean;
  cancel(): void;
};

export function createGate(): Gate {
  let newest = 0;
  return {
    begin: () => ++newest,
    current: (token) => token === newest,
    cancel: () => {
      newest++;
    },
  };
}

/** A gate for each key. */
export type KeyedGate<K> = {
  begin(key: K): number;
  current(key: K, token: number): boolean;
  cancel(key: K): void;
  cancelAll(): void;
};

export function createKeyedGate<K = string>(): KeyedGate<K> {
  let last = 0;
  const newest = new Map<K, number>();
  return {
    begin(key) {
      newest.set(key, ++last);
      return last;
    },
    current: (key, token) => newest.get(key) === token,
    cancel: (key) => {
      newest.delete(key);
    },
    cancelAll: () => newest.clear(),
  };
}

/** Runs one task at a time; all requests made during a run lead to one more run. */
export type SerialRunner = {
  /** Settles, for every caller, with the last run of the loop. */
  request(): Promise<void>;
  running(): boolean;
  /** Drops a queued run. */
  reset(): void;
};

export function createSerialRunner(task: () => Promise<unknown>): SerialRunner {
  let loop: Promise<void> | null = null;
  let again = false;

  async function run() {
    let failed: { failure: unknown } | null;
    do {
      again = false;
      failed = null;
      try {
        await task();
      } catch (failure) {
        failed = { failure };
      }
    } while (again);
    loop = null;
    if (failed) throw failed.failure;
  }

  return {
    request() {
      if (loop) {
        again = true;
        return loop;
      }
      // The loop must be there before the task begins: the task may request its own runner.
      let start = () => {};
      const started = new Promise<void>((resolve) => {
        start = () => resolve(run());
      });
      loop = started;
      start();
      return started;
    },
    running: () => loop !== null,
    reset: () => {
      again = false;
    },
  };
}
