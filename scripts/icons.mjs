// Cuts the icon fonts down to the icons that the app draws. Run `npx tsx scripts/icons.mjs` after a change of
// src/ui/iconNames.ts.
import { readFileSync, writeFileSync } from 'node:fs';
import subsetFont from 'subset-font';
import { ANDROID_SYMBOLS } from '../src/ui/iconNames.ts';

/**
 * The key names the file written to assets/, the value both the folder and the file of that cut in
 * the package.
 */
const FONTS = {
  'icons.ttf': '400Regular',
  'icons-bold.ttf': '600SemiBold',
  'icons-filled.ttf': '400Regular_Filled',
};

const at = (path) => new URL(`../${path}`, import.meta.url);
const codes = JSON.parse(readFileSync(at('node_modules/expo-symbols/build/android/symbols.json'), 'utf8'));

/**
 * Several names may share a glyph, so duplicates go; the sorting keeps the generated table in the
 * same order however the names are listed.
 */
const glyphs = [...new Set(Object.values(ANDROID_SYMBOLS))].sort();
const missing = glyphs.filter((glyph) => !codes[glyph]);
if (missing.length > 0) throw new Error(`No such icon: ${missing.join(', ')}`);

const text = glyphs.map((glyph) => String.fromCodePoint(codes[glyph])).join('');
for (const [file, cut] of Object.entries(FONTS)) {
  const source = at(`node_modules/@expo-google-fonts/material-symbols/${cut}/MaterialSymbols_${cut}.ttf`);
  // Without layout closure, glyphs that are reached only through the font's substitution rules,
  // such as ligatures, aren't pulled in.
  const font = await subsetFont(readFileSync(source), text, {
    targetFormat: 'truetype',
    noLayoutClosure: true,
  });
  writeFileSync(at(`assets/${file}`), font);
  console.log(`assets/${file}: ${glyphs.length} icons, ${(font.length / 1000).toFixed(1)} kB`);
}

/**
 * Made from the same glyphs as the fonts, so the two stay in step.
 */
const table = Object.fromEntries(glyphs.map((glyph) => [glyph, codes[glyph]]));
writeFileSync(at('src/ui/iconCodes.generated.json'), `${JSON.stringify(table, null, 2)}\n`);
