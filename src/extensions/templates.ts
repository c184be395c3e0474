import { isObject, own } from '@/basics/guards';

// Texts with places for values, such as "items/{{item.id}}".

type TemplateValue = string | boolean | number | null | undefined;
export type TemplateScopes = Readonly<Record<string, Readonly<Record<string, TemplateValue>>>>;

const PLACE = /\{\{\s*([a-zA-Z]+)\.([a-zA-Z0-9_.-]+)\s*\}\}/g;
const ONLY_PLACE = /^\{\{\s*([a-zA-Z]+)\.([a-zA-Z0-9_.-]+)\s*\}\}$/;

const valueAt = (scopes: TemplateScopes, scope: string, name: string) => own(own(scopes, scope), name);

const lookup = (scopes: TemplateScopes, scope: string, name: string): string =>
  String(valueAt(scopes, scope, name) ?? '');

/** Values are put in once and never read as templates themselves. */
export const render = (
  template: string,
  scopes: TemplateScopes,
  encode: (value: string) => string = (value) => value,
): string => template.replace(PLACE, (_, scope: string, name: string) => encode(lookup(scopes, scope, name)));

/** A text that is nothing but one place takes on the kind of its value. */
export function renderJson(value: unknown, scopes: TemplateScopes): unknown {
  if (Array.isArray(value)) return value.map((entry) => renderJson(entry, scopes));
  if (isObject(value))
    return Object.fromEntries(
      Object.entries(value).map(([name, entry]) => [name, renderJson(entry, scopes)]),
    );
  if (typeof value !== 'string') return value;
  const [, scope, name] = ONLY_PLACE.exec(value) ?? [];
  const single = scope && name ? valueAt(scopes, scope, name) : undefined;
  return typeof single === 'boolean' || typeof single === 'number' ? single : render(value, scopes);
}

/** The scopes and names of a template's places, such as "item.id". */
const namesIn = (template: string): string[] =>
  Array.from(template.matchAll(PLACE), ([, scope, name]) => `${scope}.${name}`);

/** Does any text inside the value have a place for this name? */
export function usesName(value: unknown, name: string): boolean {
  if (typeof value === 'string') return namesIn(value).includes(name);
  return typeof value === 'object' && value !== null
    ? Object.values(value).some((entry) => usesName(entry, name))
    : false;
}

/** Half a character can't be encoded. */
const wellFormed = (text: string) =>
  text.replace(/[\uD800-\uDBFF](?![\uDC00-\uDFFF])|(?<![\uD800-\uDBFF])[\uDC00-\uDFFF]/g, '\uFFFD');

export const encodeValue = (value: string): string => encodeURIComponent(wellFormed(value));
