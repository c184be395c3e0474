const { createHash } = require('node:crypto');

/** Runs before all others are there, with what it imports. */
const HEAD_START = '/src/platform/web/headStart.ts';

/** Every page stands on these. */
const GROUND = new RegExp(
  `/node_modules/(${[
    '@babel/runtime',
    '@tanstack/query-core',
    'expo',
    'expo-(font|modules-core|router)',
    'inline-style-prefixer',
    'react',
    'react-dom',
    'react-native-(gesture-handler|reanimated|safe-area-context|screens|web|worklets)',
    'scheduler',
    'styleq',
    'zustand',
  ].join('|')})/`,
);

function withImports(path, graph, found = new Set()) {
  const module = graph.dependencies.get(path);
  if (!module || found.has(path)) return found;
  found.add(path);
  for (const { absolutePath } of module.dependencies.values()) withImports(absolutePath, graph, found);
  return found;
}

/** A browser compiles a function that stands in brackets as soon as it reads it, any other when it is first called. */
const compiledAhead = (module) => module.replace(/^__d\((.*)(,\d+,\[[\d,]*\]\);)$/s, '__d(($1)$2');

function divide(modules, count) {
  const size = Math.ceil(modules.join('').length / count);
  const parts = Array.from({ length: count }, () => []);
  let length = 0;
  for (const module of modules) {
    parts[Math.floor(length / size)].push(module);
    length += module.length;
  }
  return parts;
}

/**
 * Divides the app's script for browsers, which compile several at a time, each on a core of its own. Wraps Metro's
 * serializer.
 */
module.exports = (serialize) => async (entry, before, graph, options) => {
  const built = await serialize(entry, before, graph, options);
  const { platform } = graph.transformOptions;
  const whole = built.artifacts?.find(
    ({ type, metadata }) => type === 'js' && metadata.modulePaths.includes(entry),
  );
  // A map of its source fits one script only.
  if (platform !== 'web' || !whole || built.artifacts.some(({ type }) => type === 'map')) return built;

  const idOf = (path) => options.createModuleId(path, { platform, environment: 'client' });
  const paths = whole.metadata.modulePaths.toSorted((one, other) => idOf(one) - idOf(other));
  const modules = whole.source.split(/\n(?=__[dr]\()/);
  const calls = modules.splice(paths.length);
  if (!calls.length || !calls.every((call) => call.startsWith('__r(')))
    throw new Error('The script holds other modules than Metro tells.');

  const headStart = paths.find((path) => path.endsWith(HEAD_START));
  const early = withImports(headStart, graph);
  const kindOf = (path) => (early.has(path) ? 'early' : GROUND.test(path) ? 'ground' : 'other');
  const allOf = (kind) => modules.filter((_, i) => kindOf(paths[i]) === kind);
  const parts = [
    [...allOf('early'), `__r(${idOf(headStart)});`],
    ...divide(allOf('ground').map(compiledAhead), 2),
    ...divide([...allOf('other'), ...calls], 2),
  ];

  let { requires } = whole.metadata;
  const scripts = parts.map((part) => {
    const source = part.join('\n');
    const hash = createHash('md5').update(source).digest('hex');
    const filename = whole.filename.replace(/[^-]+\.js$/, `${hash}.js`);
    const script = { ...whole, filename, source, metadata: { ...whole.metadata, requires } };
    requires = [...requires, filename];
    return script;
  });
  const artifacts = built.artifacts.flatMap((artifact) => (artifact === whole ? scripts : artifact));
  return { ...built, artifacts };
};
