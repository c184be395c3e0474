import * as z from 'zod/mini';
import { sized } from './fields';

// What an extension answers where it described a stream or a file. Each element of a list is read by itself.

const address = sized(1, 2000);
const seconds = z.number().check(z.gte(0), z.lte(10_000_000));
const language = z.optional(sized(0, 20));

export const streamSchema = z.object({ url: address, type: z.optional(z.enum(['hls', 'file'])) });
export const qualitySchema = z.object({ id: sized(1, 40), label: sized(1, 80), url: address });
export const subtitleSchema = z.object({
  id: z.optional(sized(1, 40)),
  label: sized(1, 80),
  language,
  url: address,
});
export const segmentSchema = z
  .object({
    label: z.string().check(z.trim(), z.minLength(1), z.maxLength(40)),
    start: z.number().check(z.gte(0)),
    end: z.number().check(z.gte(0)),
  })
  .check(z.refine(({ start, end }) => end > start));
export const chapterSchema = z.object({ title: sized(1, 200), start: z.number().check(z.gte(0)) });
export const reportSchema = z.object({
  path: sized(1, 1000),
  intervalSeconds: z._default(z.number().check(z.gte(5), z.lte(300)), 10),
});
export const streamFields = { title: sized(1, 200), image: sized(1, 1000), seconds };

export const downloadFields = {
  url: address,
  bytes: z.number().check(z.int(), z.gt(0)),
  container: z.string().check(z.regex(/^[a-z0-9]{1,10}$/i), z.toLowerCase()),
  label: sized(1, 80),
  image: sized(1, 1000),
};
export const savedSubtitleSchema = z.object({ label: sized(1, 80), language, url: address });
export const downloadOptionSchema = z.object({ id: sized(1, 40), label: sized(1, 80), download: address });
