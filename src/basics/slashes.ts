/** A plain pattern would begin anew at each slash of a long run, and take quadratic time. */
const END = /(?<!\/)\/+$/;

export const withoutEndSlashes = (text: string): string => text.replace(END, '');
