/** Without a time: until all else that is due has had its turn. */
export const wait = (ms = 0): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));

/** An answer, or this where it takes longer. */
export const inTime = <T>(answer: Promise<T>, ms: number, otherwise: T): Promise<T> =>
  Promise.race([answer, wait(ms).then(() => otherwise)]);
