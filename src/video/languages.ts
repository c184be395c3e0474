/** Code → English name, and the three-letter codes of the same language. */
const LANGUAGES = {
  af: ['Afrikaans', 'afr'],
  am: ['Amharic', 'amh'],
  ar: ['Arabic', 'ara'],
  az: ['Azerbaijani', 'aze'],
  be: ['Belarusian', 'bel'],
  bg: ['Bulgarian', 'bul'],
  bn: ['Bengali', 'ben'],
  bs: ['Bosnian', 'bos'],
  ca: ['Catalan', 'cat'],
  cs: ['Czech', 'cze ces'],
  cy: ['Welsh', 'wel cym'],
  da: ['Danish', 'dan'],
  de: ['German', 'ger deu'],
  el: ['Greek', 'gre ell'],
  en: ['English', 'eng'],
  es: ['Spanish', 'spa'],
  et: ['Estonian', 'est'],
  eu: ['Basque', 'baq eus'],
  fa: ['Persian', 'per fas'],
  fi: ['Finnish', 'fin'],
  fil: ['Filipino', 'fil'],
  fr: ['French', 'fre fra'],
  ga: ['Irish', 'gle'],
  gl: ['Galician', 'glg'],
  gu: ['Gujarati', 'guj'],
  he: ['Hebrew', 'heb'],
  hi: ['Hindi', 'hin'],
  hr: ['Croatian', 'hrv'],
  hu: ['Hungarian', 'hun'],
  hy: ['Armenian', 'arm hye'],
  id: ['Indonesian', 'ind'],
  is: ['Icelandic', 'ice isl'],
  it: ['Italian', 'ita'],
  ja: ['Japanese', 'jpn'],
  ka: ['Georgian', 'geo kat'],
  kk: ['Kazakh', 'kaz'],
  km: ['Khmer', 'khm'],
  kn: ['Kannada', 'kan'],
  ko: ['Korean', 'kor'],
  ku: ['Kurdish', 'kur'],
  lt: ['Lithuanian', 'lit'],
  lv: ['Latvian', 'lav'],
  mk: ['Macedonian', 'mac mkd'],
  ml: ['Malayalam', 'mal'],
  mn: ['Mongolian', 'mon'],
  mr: ['Marathi', 'mar'],
  ms: ['Malay', 'may msa'],
  mt: ['Maltese', 'mlt'],
  my: ['Burmese', 'bur mya'],
  nb: ['Norwegian Bokmål', 'nob'],
  ne: ['Nepali', 'nep'],
  nl: ['Dutch', 'dut nld'],
  nn: ['Norwegian Nynorsk', 'nno'],
  no: ['Norwegian', 'nor'],
  pa: ['Punjabi', 'pan'],
  pl: ['Polish', 'pol'],
  ps: ['Pashto', 'pus'],
  pt: ['Portuguese', 'por'],
  ro: ['Romanian', 'rum ron'],
  ru: ['Russian', 'rus'],
  si: ['Sinhala', 'sin'],
  sk: ['Slovak', 'slo slk'],
  sl: ['Slovenian', 'slv'],
  so: ['Somali', 'som'],
  sq: ['Albanian', 'alb sqi'],
  sr: ['Serbian', 'srp'],
  sv: ['Swedish', 'swe'],
  sw: ['Swahili', 'swa'],
  ta: ['Tamil', 'tam'],
  te: ['Telugu', 'tel'],
  th: ['Thai', 'tha'],
  tl: ['Tagalog', 'tgl'],
  tr: ['Turkish', 'tur'],
  uk: ['Ukrainian', 'ukr'],
  ur: ['Urdu', 'urd'],
  uz: ['Uzbek', 'uzb'],
  vi: ['Vietnamese', 'vie'],
  zh: ['Chinese', 'chi zho'],
  zu: ['Zulu', 'zul'],
} as const;

type LanguageCode = keyof typeof LANGUAGES;

const CODES = new Map<string, LanguageCode>(
  (Object.keys(LANGUAGES) as LanguageCode[]).flatMap((code) =>
    [code, ...LANGUAGES[code][1].split(' ')].map((alias) => [alias, code] as const),
  ),
);

const REGIONAL: Partial<Record<string, string>> = {
  'pt-br': 'Portuguese (Brazil)',
  'pt-pt': 'Portuguese (Portugal)',
  'es-419': 'Spanish (Latin America)',
  'es-mx': 'Spanish (Mexico)',
  'es-es': 'Spanish (Spain)',
  'fr-ca': 'French (Canada)',
  'en-gb': 'English (UK)',
  'en-us': 'English (US)',
  'zh-hans': 'Chinese (Simplified)',
  'zh-hant': 'Chinese (Traditional)',
  'zh-tw': 'Chinese (Taiwan)',
  'zh-hk': 'Chinese (Hong Kong)',
  'zh-cn': 'Chinese (China)',
};

/** Codes that name no language. */
export const NO_LANGUAGE_CODES = ['und', 'zxx', 'mis', 'xx', 'unk', 'mul'];

/** One code for a language, however it is written: "eng", "en-US" and "EN_gb" all give "en". */
export const baseLanguage = (code: string | null | undefined): string | null =>
  CODES.get(code?.trim().toLowerCase().split(/[-_]/)[0] ?? '') ?? null;

export function languageName(code: string | null | undefined): string | null {
  const regional = REGIONAL[code?.trim().toLowerCase().replaceAll('_', '-') ?? ''];
  const base = CODES.get(baseLanguage(code) ?? '');
  return regional ?? (base ? LANGUAGES[base][0] : null);
}
