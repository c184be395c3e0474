// The device's engine lacks some of what Node and browsers have. Here is what, by its owner.

const ITERATOR = 'Object.getPrototypeOf(Object.getPrototypeOf([].values()))';
const MISSING = {
  globalThis: ['FinalizationRegistry', 'Iterator', 'SharedArrayBuffer', 'WebAssembly'],
  Array: ['fromAsync'],
  Map: ['groupBy'],
  Object: ['groupBy'],
  Promise: ['try', 'withResolvers'],
  Symbol: ['asyncDispose', 'dispose'],
  Intl: [
    'DisplayNames',
    'ListFormat',
    'Locale',
    'PluralRules',
    'RelativeTimeFormat',
    'Segmenter',
    'supportedValuesOf',
  ],
  'Array.prototype': ['toSorted'],
  'Object.getPrototypeOf(Int8Array.prototype)': ['toSorted'],
  'ArrayBuffer.prototype': ['resize', 'transfer', 'transferToFixedLength'],
  'Intl.DateTimeFormat.prototype': ['formatRange', 'formatRangeToParts'],
  'Intl.NumberFormat.prototype': ['formatRange', 'formatRangeToParts'],
  'Set.prototype': [
    'difference',
    'intersection',
    'isDisjointFrom',
    'isSubsetOf',
    'isSupersetOf',
    'symmetricDifference',
    'union',
  ],
  [ITERATOR]: [
    'drop',
    'every',
    'filter',
    'find',
    'flatMap',
    'forEach',
    'map',
    'reduce',
    'some',
    'take',
    'toArray',
  ],
};

/** Takes it away from a script. */
export const NOT_IN_HERMES = Object.entries(MISSING)
  .flatMap(([owner, names]) => names.map((name) => `delete ${owner}.${name};`))
  .join('\n');

/** How a script calls it. What arrays have too can't be told apart. */
const CALLS = Object.entries(MISSING).flatMap(([owner, names]) => {
  if (owner === ITERATOR) return [];
  const before = owner === 'globalThis' ? 'new ' : owner.includes('rototype') ? '\\.' : `\\b${owner}\\.`;
  return names.map((name) => ({ name, call: new RegExp(`${before}${name}\\(.*`, 'g') }));
});

/** How far before a call a script may ask whether the engine has it. */
const ASKS_WITHIN = 1000;

/** Where a built script calls what isn't there. */
export const missingCalls = (script) =>
  CALLS.flatMap(({ name, call }) => {
    const isAskedFor = new RegExp(`\\b${name}\\b(?!\\()`);
    return [...script.matchAll(call)]
      .filter(({ index }) => !isAskedFor.test(script.slice(index - ASKS_WITHIN, index)))
      .map(([line]) => line.slice(0, 100));
  });
