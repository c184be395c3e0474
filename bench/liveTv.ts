/*
 * Prepares the files for the Live TV measurements and runs these in a fresh Node process. A
 * sandbox server serves the lists, which are stored in a temporary folder; the measuring code is
 * bundled into the same folder and started with its path. The rows come back as JSON on standard
 * output. Server and folder are removed even if a step fails.
 */
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { createWriteStream, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { build } from 'esbuild';
import type { Row } from './row';

const root = join(import.meta.dirname, '..');
/**
 * Paths on the server, and the file names under which the measuring script opens them.
 */
const FILES = { 'tv.m3u': 'playlist', 'guide.xml': 'guide', 'guide.xml.gz': 'packed' };

/** The longest lists of the sandbox's provider, read by the app's own code in a process of its own. */
export async function liveTvBench(): Promise<Row[]> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvane-'));
  const server = spawn(
    process.execPath,
    ['--import', 'tsx', 'sandbox/main.ts', '--port', '0', '--name', 'Aerial', '--size', 'large'],
    { cwd: root, stdio: ['ignore', 'pipe', 'inherit'] },
  );
  try {
    // Port 0 lets the system choose a free one, so the address has to be read from what the server
    // prints first.
    const [line] = await once(server.stdout, 'data');
    const url = /http:\S+/.exec(String(line))?.[0];
    // Stored first, so that nothing but the reading is measured.
    for (const [path, name] of Object.entries(FILES)) {
      const { body } = await fetch(`${url}/${path}`);
      if (body) await pipeline(Readable.fromWeb(body as never), createWriteStream(join(folder, name)));
    }
    const script = join(folder, 'work.mjs');
    await build({
      entryPoints: [join(root, 'bench/liveTvWork.ts')],
      outfile: script,
      bundle: true,
      format: 'esm',
      platform: 'node',
      tsconfig: join(root, 'tsconfig.json'),
      resolveExtensions: ['.web.ts', '.ts', '.mjs', '.js', '.json'],
      logLevel: 'error',
    });
    // Collecting garbage on demand makes the memory figures comparable.
    const rows = execFileSync(process.execPath, ['--expose-gc', script, folder], { encoding: 'utf8' });
    return JSON.parse(rows);
  } finally {
    server.kill();
    rmSync(folder, { recursive: true });
  }
}
