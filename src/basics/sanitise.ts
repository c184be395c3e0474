// What enters the log must not tell where a server is, who the user is, or how to get in.

/** Longer texts are cut first: hardly any of them would show, and the patterns stay quick. */
const MAX_READ = 2000;
const MAX_LENGTH = 80;

const SECRET_NAMES = 'api_?key|access_?token|x-emby-token|authorization|auth|token|password|pw';
const SECRET = new RegExp(
  `\\b(?:${SECRET_NAMES})\\b[\\\\"']*\\s*[=:]\\s*(?:\\\\?"[^"]*"?|'[^']*'?)?(?:(?:bearer|basic)\\s+)?\\S*`,
  'gi',
);

/** In this order, each over what the ones before have left. Open-ended runs would take quadratic time. */
const PATTERNS: [RegExp, string | ((match: string, before: string) => string)][] = [
  [/[a-z][a-z\d+.-]{0,40}:\/\/\S+/gi, '<url>'],
  // Without a scheme, or written out for a query, the path of a channel still holds its login.
  [/\b[a-z]{2,10}%3A%2F%2F\S+/gi, '<url>'],
  [/(?<![\w./-])[\w-]{1,63}(?:(?:\.[\w-]{1,63}){0,20}:\d{1,5}|(?:\.[\w-]{1,63}){1,20})\/\S+/g, '<url>'],
  [/\b(?:file|data|blob|content|ph|assets-library):\S*/gi, '<url>'],
  [SECRET, '<secret>'],
  [/\bbearer\s+\S+/gi, '<secret>'],
  [/\?\S+/g, '<query>'],
  [/(?<!\S)\S+?@\S+/g, '<email>'],
  [/(^|[\s('"=])(?:~|\.{1,2})?\/\S+/g, (_, before) => `${before}<path>`],
  [/\b[a-z]:\\\S*/gi, '<path>'],
  [/\b\d{1,3}(?:\.\d{1,3}){3}(?::\d+)?\b/g, '<addr>'],
  [
    /\[?[\da-f]{0,4}(?::[\da-f]{0,4}){2,7}\]?/gi,
    (match) => (match.includes('::') || match.split(':').length > 4 ? '<addr>' : match),
  ],
  [/\b(?:[a-z\d-]{1,63}\.){1,20}[a-z]{2,24}(?::\d+)?\b/gi, '<host>'],
  [/\s+/g, ' '],
];

export function sanitizeString(value: unknown): string {
  let text = String(value);
  // Half a word could be the half that no pattern knows.
  if (text.length > MAX_READ) text = text.slice(0, MAX_READ).replace(/(\s)\S*$/, '$1');
  for (const [pattern, by] of PATTERNS) text = text.replace(pattern, by as string);
  text = text.trim();
  return text.length > MAX_LENGTH ? `${text.slice(0, MAX_LENGTH - 1)}…` : text;
}
