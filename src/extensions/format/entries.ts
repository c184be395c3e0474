import * as z from 'zod/mini';
import { confirmSchema, inputsSchema, requestSchema } from './calls';
import { id, label, sized } from './fields';
import { SHAPES } from './pages';

const MAX_FEED_ITEMS = 100;
const MAX_CURSOR_LENGTH = 1000;
export const MEDIA_KINDS = ['video', 'audio'] as const;

const address = sized(1, 1000);

export const mediaRefSchema = z.object({
  id: sized(1, 200),
  kind: z._default(z.enum(MEDIA_KINDS), 'video'),
  duration: z.optional(z.number().check(z.gte(0), z.lte(10_000_000))),
  playback: z.optional(address),
  download: z.optional(address),
});

/** The members that cost an entry its place when they are wrong. The others are read one by one. */
export const entrySchema = z
  .object({
    id: z.optional(sized(0, 200)),
    itemId: z.optional(sized(0, 100)),
    title: z.optional(sized(0, 200)),
    subtitle: z.optional(sized(0, 200)),
    image: z.optional(sized(0, 1000)),
    progress: z.optional(z.number().check(z.gte(0), z.lte(1))),
    link: z.optional(sized(0, 1000)),
    panel: z.optional(sized(0, 64)),
  })
  .check(z.refine(({ itemId, title }) => !!(itemId || title)));

export const entryExtras = {
  badge: sized(1, 40),
  detail: address,
  shareUrl: address,
};

export const feedSchema = z.object({ items: z.array(z.unknown()).check(z.maxLength(MAX_FEED_ITEMS)) });
export const feedExtras = {
  next: sized(1, MAX_CURSOR_LENGTH),
  action: z.object({ title: z.string().check(z.trim(), z.minLength(1), z.maxLength(40)), panel: id }),
};

const iconName = z.optional(sized(0, 60));
export const detailActionSchema = z.object({
  id,
  title: label,
  icon: iconName,
  destructive: z.optional(z.boolean()),
  state: z.optional(z.object({ on: z.boolean(), onTitle: z.optional(label), onIcon: iconName })),
  confirm: z.optional(confirmSchema),
  inputs: z.optional(inputsSchema),
  request: requestSchema,
});
export type DetailAction = z.output<typeof detailActionSchema>;

export const detailFields = {
  title: sized(1, 200),
  eyebrow: sized(1, 120),
  image: address,
  backdrop: address,
  shape: z.enum(SHAPES),
  description: sized(1, 5000),
  progress: z.number().check(z.gte(0), z.lte(1)),
  line: sized(1, 120).check(z.refine((line) => line.trim() !== '')),
};
