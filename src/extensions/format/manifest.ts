import * as z from 'zod/mini';
import { SKIP_MODES } from '@/settings/skip';
import { itemActionSchema, optionSchema, shareTargetSchema } from './calls';
import { icon, id, keyName, label, listOf, path, sized, templatesSchema, text } from './fields';
import { type ExtensionPage, type HomeSection, homeSectionSchema, MAX_PAGES, pageSchema } from './pages';

export const SCHEMA_VERSIONS = [1, 2] as const;
const MAX_SKIP_LABELS = 10;
const PERMISSIONS_V1 = ['network', 'itemPath', 'jellyfinToken'] as const;
const PERMISSIONS = [...PERMISSIONS_V1, 'playback', 'downloads'] as const;
export type Permission = (typeof PERMISSIONS)[number];

const SETTING_SOURCES = [
  'jellyfin.serverUrl',
  'jellyfin.serverId',
  'jellyfin.userId',
  'jellyfin.userName',
  'jellyfin.isAdmin',
] as const;
export type SettingSource = (typeof SETTING_SOURCES)[number];

/** The kind decides which further members count. Those that all kinds have are checked first. */
const settingHead = { key: keyName, label, description: z.optional(text) };
const settingSchema = z.pipe(
  z.looseObject({ ...settingHead, type: z.enum(['text', 'toggle', 'choice']) }),
  z.discriminatedUnion('type', [
    z.object({
      ...settingHead,
      type: z.literal('text'),
      secret: z.optional(z.boolean()),
      placeholder: z.optional(text),
      default: z.optional(text),
      source: z.optional(z.enum(SETTING_SOURCES)),
    }),
    z.object({
      ...settingHead,
      type: z.literal('toggle'),
      default: z.optional(z.boolean()),
      source: z.optional(z.literal('jellyfin.isAdmin')),
    }),
    z.object({
      ...settingHead,
      type: z.literal('choice'),
      options: z.optional(listOf(optionSchema, 100)),
      optionsSource: z.optional(path),
      matchLibrary: z.optional(z.boolean()),
      default: z.optional(sized(0, 200)),
    }),
  ]),
);
export type ExtensionSetting = z.output<typeof settingSchema>;

const panelSchema = z.object({ id, title: label, icon: z.optional(icon), url: path });

const skipLabelSchema = z.object({
  id,
  title: label,
  default: z._default(z.enum(SKIP_MODES), 'ask'),
});

const isWebUrl = (url: string) => /^https?:\/\//i.test(url) && URL.canParse(url);
/** Android's own URLs leave "münchen" as it is where the web says "xn--mnchen-3ya": they would never be the same host. */
const hasPlainHost = (url: string) => !/^\w+:\/\/[^/?#]*[^\x20-\x7e]/.test(url);

const head = {
  id,
  name: label,
  version: sized(1, 40),
  description: z.optional(text),
  /** What the extension names is put behind it, again and again. */
  baseUrl: z
    .string()
    .check(
      z.maxLength(2000),
      z.refine(isWebUrl, { error: 'The base URL must use http or https', abort: true }),
      z.refine(hasPlainHost, 'Write the host in plain letters ("xn--…")'),
    ),
  icon: z.optional(icon),
};
const headers = z.optional(templatesSchema);

const settings = z.optional(listOf(settingSchema, 20));
const itemActions = z.optional(listOf(itemActionSchema, 20));
const shareTargets = z.optional(listOf(shareTargetSchema, 10));
const panels = z.optional(listOf(panelSchema, 5));

export const manifestSchemaV1 = z.object({
  schemaVersion: z.literal(1),
  ...head,
  permissions: z._default(listOf(z.enum(PERMISSIONS_V1), 3), ['network']),
  headers,
  contributes: z._default(
    z.object({
      settings,
      itemActions,
      homeSections: z.optional(listOf(homeSectionSchema, 5)),
      shareTargets,
      panels,
    }),
    {},
  ),
});

export const manifestSchemaV2 = z.object({
  schemaVersion: z.literal(2),
  ...head,
  permissions: z._default(listOf(z.enum(PERMISSIONS), 5), ['network']),
  headers,
  contributes: z._default(
    z.object({
      settings,
      itemActions,
      shareTargets,
      panels,
      pages: z.optional(listOf(pageSchema, MAX_PAGES)),
      skipLabels: z.optional(listOf(skipLabelSchema, MAX_SKIP_LABELS)),
    }),
    {},
  ),
});

type V1 = z.output<typeof manifestSchemaV1>;
type V2 = z.output<typeof manifestSchemaV2>;

/** Both versions have the same shape in memory: pages, and rows for Home. */
export type ExtensionManifest = Omit<V2, 'schemaVersion' | 'contributes'> & {
  schemaVersion: (typeof SCHEMA_VERSIONS)[number];
  contributes: Omit<V1['contributes'] & V2['contributes'], 'pages'> & {
    pages?: ExtensionPage[];
    homeSections?: HomeSection[];
  };
};
