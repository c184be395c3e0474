import * as z from 'zod/mini';
import { icon, id, label, listOf, path, sized } from './fields';

export const MAX_PAGES = 5;
export const MAX_SECTIONS_PER_PAGE = 8;
const MIN_TABS = 2;
const MAX_TABS = 6;
const MAX_SEARCH_TITLE = 40;
const LAYOUTS = ['row', 'grid', 'list'] as const;
export const SHAPES = ['poster', 'thumb', 'square'] as const;
export type Shape = (typeof SHAPES)[number];

const refreshSeconds = z.optional(z.number().check(z.int(), z.gte(5), z.lte(3600)));

/** A row of Home, as the first version of manifests has it. */
export const homeSectionSchema = z.object({
  id,
  title: label,
  feed: path,
  refreshSeconds,
  shape: z._default(z.enum(SHAPES), 'thumb'),
});
export type HomeSection = z.output<typeof homeSectionSchema>;

export const sectionSchema = z.object({
  id,
  title: label,
  layout: z._default(z.enum(LAYOUTS), 'row'),
  shape: z._default(z.enum(SHAPES), 'thumb'),
  feed: path,
  refreshSeconds,
});
export type PageSection = z.output<typeof sectionSchema>;
const sectionsSchema = listOf(sectionSchema, MAX_SECTIONS_PER_PAGE, 1);

const placementSchema = z.object({
  tab: z._default(z.boolean(), false),
  library: z._default(z.boolean(), false),
  home: z._default(listOf(id, 8), []),
});

const searchSchema = z.object({
  feed: path,
  placeholder: z.optional(sized(0, 80)),
  global: z.optional(z.boolean()),
  title: z.optional(z.string().check(z.trim(), z.minLength(1), z.maxLength(MAX_SEARCH_TITLE))),
});
export type PageSearch = z.output<typeof searchSchema>;

const tabSchema = z.object({
  id,
  title: label,
  sections: sectionsSchema,
  search: z.optional(searchSchema),
});
export type PageTab = z.output<typeof tabSchema>;
export const tabsSchema = listOf(tabSchema, MAX_TABS, MIN_TABS);

export const pageSchema = z.object({
  id,
  title: label,
  icon: z.optional(icon),
  image: z.optional(path),
  placement: z._default(placementSchema, { tab: false, library: false, home: [] }),
  search: z.optional(searchSchema),
  sections: z.optional(sectionsSchema),
  /** Read apart: a page with sections of its own does without tabs that are wrong. */
  tabs: z.optional(z.unknown()),
});
export type ExtensionPage = Omit<z.output<typeof pageSchema>, 'sections' | 'tabs'> & {
  sections: PageSection[];
  tabs?: PageTab[];
};
