// What was read from a file or a server may be anything.

export const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
export const isNum = (value: unknown): value is number => Number.isFinite(value);
