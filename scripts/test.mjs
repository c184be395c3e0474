import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { run } from './lib/processes.mjs';
import { serveApp } from './lib/serve.mjs';
import { bin, buildApp, findChromium, findKotlin, installPackages, root } from './lib/setup.mjs';

// npm test runs all of it; `npm test -- types unit` runs the named parts.
const results = mkdtempSync(join(tmpdir(), 'quorvane-'));
const inRoot = { cwd: root };
const count = { passed: 0, failed: 0, skipped: 0 };

/** Tests that failed once and then passed: a hiccup of the machine, or the first sign of a fault. */
const secondTries = [];

async function vitest(options = [], env = {}) {
  const file = join(results, 'vitest.json');
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${file}`];
  const { ok } = await run(bin('vitest'), ['run', '--retry=1', ...options, ...reporters], { ...inRoot, env });
  const report = JSON.parse(readFileSync(file, 'utf8'));
  for (const { status, title, failureMessages } of report.testResults.flatMap((it) => it.assertionResults))
    if (status === 'passed' && failureMessages.length) secondTries.push(title);
  count.passed += report.numPassedTests;
  count.failed += report.numFailedTests;
  count.skipped += report.numPendingTests;
  return ok;
}

const secondTriesIn = ({ specs, suites = [] }) => [
  ...specs.filter(({ tests }) => tests.some(({ status }) => status === 'flaky')).map(({ title }) => title),
  ...suites.flatMap(secondTriesIn),
];

const hermesFolder = { darwin: 'osx-bin', win32: 'win64-bin' }[process.platform] ?? 'linux64-bin';
const hermesCompiler = join(root, 'node_modules/hermes-compiler/hermesc', hermesFolder, 'hermesc');

const parts = {
  lint: async () => {
    const floors = await run(process.execPath, ['scripts/floors.mjs'], inRoot);
    return (await run(bin('biome'), ['ci', '--error-on-warnings', '.'], inRoot)).ok && floors.ok;
  },
  types: async () => {
    await run(bin('expo'), ['customize', 'tsconfig.json'], { ...inRoot, stdio: 'ignore', env: { CI: '1' } });
    return (await run(bin('tsc'), ['--noEmit', '--project', '.'], inRoot)).ok;
  },
  unit: () => vitest(),
  kotlin: async () => {
    const compiler = await findKotlin();
    if (compiler) return (await run(process.execPath, ['tests/kotlin/check.mjs', compiler], inRoot)).ok;
    console.log('Left out: the compiler needs Java.');
    count.skipped += 1;
    return true;
  },
  // What a device would compile at the build is compiled here, and run on a made-up device.
  android: async () => {
    const { ok: built, folder } = await buildApp('android', { readable: true });
    if (!built) return false;
    const scripts = join(folder, '_expo/static/js/android');
    const script = join(scripts, readdirSync(scripts)[0]);
    const compiled = await run(hermesCompiler, [
      '-w',
      '-emit-binary',
      '-O',
      '-out',
      join(results, 'app.hbc'),
      script,
    ]);
    return compiled.ok && vitest(['--config', 'tests/device/vitest.config.mts'], { ANDROID_SCRIPT: script });
  },
  browser: async () => {
    const { ok: built, folder } = await buildApp('web', { gallery: true });
    if (!built) return false;
    const app = await serveApp(folder, 0);
    const file = join(results, 'browser.json');
    const { ok } = await run(bin('playwright'), ['test', '--retries=1', '--reporter=list,json'], {
      ...inRoot,
      env: { APP_URL: app.url, CHROMIUM: (await findChromium()) ?? '', PLAYWRIGHT_JSON_OUTPUT_NAME: file },
    });
    app.close();
    const { stats, suites } = JSON.parse(readFileSync(file, 'utf8'));
    secondTries.push(...suites.flatMap(secondTriesIn));
    count.passed += stats.expected + stats.flaky;
    count.failed += stats.unexpected;
    count.skipped += stats.skipped;
    return ok;
  },
};

const named = process.argv.slice(2);
const unknown = named.filter((name) => !(name in parts));
if (unknown.length) {
  console.error(`No such part: ${unknown.join(', ')}. There are: ${Object.keys(parts).join(', ')}.`);
  process.exit(2);
}

await installPackages();
const broken = [];
const begun = Date.now();
for (const name of named.length ? named : Object.keys(parts)) {
  console.log(`\n── ${name}`);
  const ok = await parts[name]().catch((error) => {
    console.error(error);
    return false;
  });
  if (!ok) broken.push(name);
}
rmSync(results, { recursive: true, force: true });

for (const title of secondTries) console.log(`\nPassed only at the second try: ${title}`);
const seconds = Math.round((Date.now() - begun) / 1000);
console.log(
  broken.length ? `\nFailed after ${seconds} s: ${broken.join(', ')}` : `\nAll well after ${seconds} s.`,
);
console.log(
  `${count.passed} passed, ${count.failed} failed${count.skipped ? `, ${count.skipped} skipped` : ''}`,
);
process.exit(broken.length ? 1 : 0);
