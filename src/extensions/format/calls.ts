import * as z from 'zod/mini';
import { id, keyName, label, listOf, path, sized, templatesSchema, text } from './fields';

// What an extension's buttons consist of: a request, and what is asked before it goes out.

/**
 * At each start the app goes through all that is installed. Thousands of lists in each other would end it there, and
 * millions of members hold it up.
 */
const MAX_LEVELS = 32;
const MAX_BODY = 100_000;

const sizeOf = (value: unknown, levels = MAX_LEVELS): number => {
  if (typeof value === 'string') return value.length;
  if (typeof value !== 'object' || value === null) return 1;
  if (!levels) return Number.POSITIVE_INFINITY;
  let size = 1;
  for (const [name, member] of Object.entries(value)) size += name.length + sizeOf(member, levels - 1);
  return size;
};
const bodySchema = z
  .record(z.string(), z.unknown())
  .check(z.refine((body) => sizeOf(body) <= MAX_BODY, 'Holds more than the app can take'));

export const requestSchema = z.object({
  method: z._default(z.enum(['GET', 'POST', 'PUT', 'PATCH', 'DELETE']), 'POST'),
  path,
  query: z.optional(templatesSchema),
  body: z.optional(bodySchema),
});
export type RequestTemplate = z.input<typeof requestSchema>;

export const confirmSchema = z.object({
  title: label,
  message: z.optional(text),
  action: z._default(sized(1, 40), 'Continue'),
});
export type Confirmation = z.output<typeof confirmSchema>;

export const optionSchema = z.object({ value: sized(0, 200), label });
export type Option = { value: string; label: string };

/** The kind decides which further members count. Those that all kinds have are checked first. */
const inputHead = { key: keyName, title: label, message: z.optional(text) };
const inputSchema = z.pipe(
  z.looseObject({ ...inputHead, type: z.enum(['text', 'choice']) }),
  z.discriminatedUnion('type', [
    z.object({
      ...inputHead,
      type: z.literal('text'),
      placeholder: z.optional(text),
      default: z.optional(text),
    }),
    z.object({
      ...inputHead,
      type: z.literal('choice'),
      options: z.optional(listOf(optionSchema, 100)),
      source: z.optional(path),
      default: z.optional(sized(0, 200)),
    }),
  ]),
);
export type FlowInput = z.output<typeof inputSchema>;
export const inputsSchema = listOf(inputSchema, 5);

const texts = (count: number, length: number) => z.optional(listOf(sized(0, length), count));
const whenSchema = z.object({
  types: texts(30, 40),
  mediaTypes: texts(10, 40),
  libraries: texts(30, 120),
  pathPrefixes: texts(30, 300),
});
export type ItemFilter = z.output<typeof whenSchema>;

export const itemActionSchema = z.object({
  id,
  title: label,
  icon: z.optional(sized(0, 60)),
  destructive: z.optional(z.boolean()),
  when: z.optional(whenSchema),
  confirm: z.optional(confirmSchema),
  inputs: z.optional(inputsSchema),
  request: requestSchema,
});
export type ExtensionItemAction = z.output<typeof itemActionSchema>;

export const shareTargetSchema = z.object({
  id,
  title: label,
  hosts: texts(50, 120),
  inputs: z.optional(inputsSchema),
  request: requestSchema,
});
export type ShareTarget = z.output<typeof shareTargetSchema>;
