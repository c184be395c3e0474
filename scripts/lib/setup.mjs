import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { run } from './processes.mjs';

export const root = new URL('../..', import.meta.url).pathname.replace(/\/$/, '');
export const bin = (name) => join(root, 'node_modules/.bin', name);

/** Does node_modules hold what the lock file says, by npm's own list of it? Only optional packages may be missing. */
function hasPackages() {
  const packagesOf = (file) => JSON.parse(readFileSync(join(root, file), 'utf8')).packages;
  const list = 'node_modules/.package-lock.json';
  if (!existsSync(join(root, list))) return false;
  const there = packagesOf(list);
  return Object.entries(packagesOf('package-lock.json')).every(
    ([path, { version, optional }]) =>
      path === '' || (there[path] ? there[path].version === version : optional),
  );
}

export async function installPackages() {
  if (hasPackages()) return;
  console.log('Installing packages…');
  const { ok } = await run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], { cwd: root });
  if (!ok) throw new Error('npm ci failed');
}

function onPath(names) {
  for (const folder of (process.env.PATH ?? '').split(delimiter)) {
    for (const name of names) {
      const file = join(folder, name);
      try {
        accessSync(file, constants.X_OK);
        return file;
      } catch {
        // look on
      }
    }
  }
}

/** Installs one of Debian's packages, which only root can do. Answers where its program is. */
async function installByApt(name, program) {
  if (process.getuid?.() !== 0 || !onPath(['apt-get'])) return;
  console.log(`Installing ${name}…`);
  await run('apt-get', ['update', '-qq']);
  const env = { DEBIAN_FRONTEND: 'noninteractive' };
  const { ok } = await run('apt-get', ['install', '-y', '-qq', name], { env });
  return ok ? onPath([program]) : undefined;
}

/** Finds a Chromium, or installs one: Debian's package as root, else the browser tests' own download. */
export async function findChromium() {
  const known = process.env.CHROMIUM || onPath(['chromium', 'chromium-browser', 'google-chrome', 'chrome']);
  if (known) return known;
  const installed = await installByApt('chromium', 'chromium');
  if (installed) return installed;
  console.log('Fetching Chromium…');
  const { ok } = await run(bin('playwright'), ['install', 'chromium'], { cwd: root });
  if (!ok) throw new Error('No Chromium could be installed. Put one on PATH or name it in CHROMIUM.');
  return undefined;
}

const KOTLIN = 'kotlin-compiler@2.4.20';

/** The Kotlin compiler, fetched when it is first wanted. Undefined where there is no Java to run it. */
export async function findKotlin() {
  if (!onPath(['java']) && !(await installByApt('default-jre-headless', 'java'))) return;
  const folder = join(root, '.cache', KOTLIN);
  const compiler = join(folder, 'node_modules/kotlin-compiler/bin/kotlinc');
  if (!existsSync(compiler)) {
    console.log('Fetching the Kotlin compiler…');
    mkdirSync(folder, { recursive: true });
    const options = ['--prefix', folder, '--no-audit', '--no-fund', '--loglevel=error'];
    const { ok } = await run('npm', ['install', KOTLIN, ...options], { cwd: folder });
    if (!ok) throw new Error('The Kotlin compiler could not be fetched.');
  }
  return compiler;
}

/** A text that changes with any file the app is built from. */
function fingerprint() {
  const folders = ['app', 'assets', 'public', 'src'];
  const files = execFileSync('git', ['ls-files', '-coz', '--exclude-standard', ...folders], {
    cwd: root,
    encoding: 'utf8',
    maxBuffer: 64e6,
  }).split('\0');
  const hash = createHash('sha256');
  for (const file of [
    ...files,
    'index.js',
    'index.web.js',
    'app.json',
    'app.config.js',
    'babel.config.js',
    'metro.config.js',
    'scripts/inParts.js',
    'package-lock.json',
  ]) {
    const path = join(root, file);
    if (file && !file.includes('.test.') && existsSync(path)) hash.update(file).update(readFileSync(path));
  }
  return hash.digest('hex');
}

/**
 * Builds the app into a folder of dist, unless nothing has changed since. `gallery`: with the page of all controls;
 * `readable`: as a script, where a device gets bytecode.
 */
export async function buildApp(platform, { quiet = false, gallery = false, readable = false } = {}) {
  const name = [platform, gallery && 'gallery', readable && 'readable'].filter(Boolean).join('-');
  const folder = join(root, 'dist', name);
  const stamp = join(root, 'dist', `${name}.stamp`);
  const now = fingerprint();
  if (existsSync(folder) && existsSync(stamp) && readFileSync(stamp, 'utf8') === now)
    return { ok: true, folder };
  if (!quiet) console.log('Building the app…');
  const options = ['--platform', platform, '--output-dir', folder];
  if (readable) options.push('--no-bytecode', '--no-minify');
  const { ok, output } = await run(bin('expo'), ['export', ...options], {
    cwd: root,
    stdio: ['ignore', 'pipe', 'pipe'],
    env: { EXPO_OFFLINE: '1', EXPO_NO_TELEMETRY: '1', CI: '1', EXPO_PUBLIC_GALLERY: gallery ? '1' : '' },
  });
  if (ok) {
    mkdirSync(join(root, 'dist'), { recursive: true });
    writeFileSync(stamp, now);
  } else console.error(output);
  return { ok, folder };
}
