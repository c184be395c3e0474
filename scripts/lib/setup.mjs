import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { run } from './processes.mjs';

export const root = new URL('../..', import.meta.url).pathname.replace(/\/$/, '');
export const bin = (name) => join(root, 'node_modules/.bin', name);

/** Installs the packages of the lock file, if that hasn't been done since it last changed. */
export async function installPackages() {
  const lock = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex');
  const stamp = join(root, 'node_modules/.quorvane-lock');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return;
  console.log('Installing packages…');
  const { ok } = await run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], { cwd: root });
  if (!ok) throw new Error('npm ci failed');
  writeFileSync(stamp, lock);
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

/** Finds a Chromium, or installs one: Debian's package as root, else the browser tests' own download. */
export async function findChromium() {
  const known = process.env.CHROMIUM || onPath(['chromium', 'chromium-browser', 'google-chrome', 'chrome']);
  if (known) return known;
  console.log('Installing Chromium…');
  if (process.getuid?.() === 0 && onPath(['apt-get'])) {
    await run('apt-get', ['update', '-qq']);
    const { ok } = await run('apt-get', ['install', '-y', '-qq', 'chromium'], {
      env: { DEBIAN_FRONTEND: 'noninteractive' },
    });
    const installed = onPath(['chromium']);
    if (ok && installed) return installed;
  }
  const { ok } = await run(bin('playwright'), ['install', 'chromium'], { cwd: root });
  if (!ok) throw new Error('No Chromium could be installed. Put one on PATH or name it in CHROMIUM.');
  return undefined;
}

/** A text that changes with any file the app is built from. */
function fingerprint() {
  const files = execFileSync('git', ['ls-files', '-coz', '--exclude-standard', 'app', 'src', 'assets'], {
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
    'babel.config.js',
    'metro.config.js',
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
