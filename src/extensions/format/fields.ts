import * as z from 'zod/mini';

// How whatever an extension sends is read: by tables of rules. What a table doesn't name is dropped, and members come
// out in the table's order. Lengths count UTF-16 code units.

export const sized = (min: number, max: number) => z.string().check(z.minLength(min), z.maxLength(max));

export const id = sized(1, 64).check(
  z.regex(/^[a-z0-9][a-z0-9._-]*$/, 'Use lower-case letters, digits, ".", "_" and "-"'),
);
export const keyName = sized(1, 40).check(
  z.regex(/^[a-zA-Z][a-zA-Z0-9_]*$/, 'Use letters, digits and "_", starting with a letter'),
);
export const label = sized(1, 80);
export const text = sized(0, 500);
/** On the extension's own origin, which is checked when it is used. */
export const path = sized(1, 500);
export const icon = sized(0, 60);

export const listOf = <T extends z.core.$ZodType>(element: T, max: number, min = 0) =>
  z.array(element).check(z.minLength(min), z.maxLength(max));

const MAX_TEMPLATES = 100;
/** By the name of a header or parameter. */
export const templatesSchema = z
  .record(z.string(), sized(0, 500))
  .check(
    z.refine(
      (templates) => Object.keys(templates).length <= MAX_TEMPLATES,
      `Must have at most ${MAX_TEMPLATES} entries`,
    ),
  );

const KINDS: Record<string, string> = {
  string: 'a text',
  number: 'a number',
  int: 'a whole number',
  boolean: 'true or false',
  array: 'a list',
  object: 'a record',
  record: 'a record',
};

const limit = (word: 'least' | 'most', count: unknown, origin: string) => {
  const unit = { string: ' characters', array: ' entries' }[origin] ?? '';
  return `Must ${unit ? 'have' : 'be'} at ${word} ${count}${unit}`;
};

const messageOf: z.core.$ZodErrorMap = (issue) => {
  switch (issue.code) {
    case 'invalid_type':
      return issue.input === undefined ? 'Is missing' : `Must be ${KINDS[issue.expected] ?? issue.expected}`;
    case 'invalid_value':
      if (issue.input === undefined) return 'Is missing';
      return `Must be ${issue.values.map((value) => JSON.stringify(value)).join(' or ')}`;
    case 'too_small':
      return limit('least', issue.minimum, issue.origin);
    case 'too_big':
      return limit('most', issue.maximum, issue.origin);
    default:
      return 'not valid';
  }
};

export type Reading<T> = { ok: true; value: T } | { ok: false; at: PropertyKey[]; message: string };

/** The value as its table has it, or the first fault. */
export function read<T extends z.core.$ZodType>(schema: T, value: unknown): Reading<z.output<T>> {
  const result = z.safeParse(schema, value, { error: messageOf });
  if (result.success) return { ok: true, value: result.data };
  const [issue] = result.error.issues;
  return { ok: false, at: issue?.path ?? [], message: issue?.message ?? 'not valid' };
}

/** For values that are left out when they break a rule. */
export function readOr<T extends z.core.$ZodType, F>(
  schema: T,
  value: unknown,
  otherwise: F,
): z.output<T> | F {
  const reading = read(schema, value);
  return reading.ok ? reading.value : otherwise;
}

/** For members that are mostly missing: telling what is wrong with them takes longer than all the rest. */
export const readIfThere = <T extends z.core.$ZodType>(schema: T, value: unknown): z.output<T> | undefined =>
  value === undefined ? undefined : readOr(schema, value, undefined);

/** The first one that occurs a second time. */
export function repeated(ids: readonly string[]): string | undefined {
  const seen = new Set<string>();
  return ids.find((it) => seen.size === seen.add(it).size);
}
