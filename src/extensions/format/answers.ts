import * as z from 'zod/mini';
// By name: the check for what the device's engine lacks would take `z.union` for a Set's.
import { union } from 'zod/mini';
import { sized } from './fields';

// What an extension answers to an action, and when it's asked how a task goes.

const REFRESH_KINDS = ['none', 'item', 'entry', 'page', 'library'] as const;
export type RefreshKind = (typeof REFRESH_KINDS)[number];

const shortText = sized(0, 200);
const toastSchema = union([shortText, z.object({ text: shortText })]);
export type ToastValue = z.output<typeof toastSchema>;

const taskRefSchema = z.object({
  id: z.optional(shortText),
  title: shortText,
  /** On the extension's origin. */
  statusUrl: sized(1, 500),
  intervalSeconds: z.optional(z.number().check(z.gte(1), z.lte(60))),
});
export type TaskRef = z.output<typeof taskRefSchema>;

export const actionResponseSchema = z.looseObject({
  toast: z.optional(toastSchema),
  task: z.optional(taskRefSchema),
  refresh: z.optional(z.enum(REFRESH_KINDS)),
  /** What a switch of a detail page stands at now. */
  state: z.catch(z.optional(z.object({ on: z.boolean() })), undefined),
});
export type ActionResponse = z.output<typeof actionResponseSchema>;

export const taskStatusSchema = z.looseObject({
  state: z.enum(['queued', 'running', 'done', 'failed']),
  progress: z.optional(z.number().check(z.gte(0), z.lte(1))),
  title: z.optional(shortText),
  message: z.optional(sized(0, 300)),
  toast: z.optional(toastSchema),
  refresh: z.optional(z.enum(REFRESH_KINDS)),
});
export type TaskStatus = z.output<typeof taskStatusSchema>;
