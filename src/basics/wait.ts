/** Without a time: until all else that is due has had its turn. */
export const wait = (ms = 0): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));
