import type { AppUpdater } from './updater';
import { startParameter } from './web/startParameter';

// `releases` in the start address is the sandbox's server of releases, `build` the version that runs. What the device does
// when a package is put in, the page leaves to whoever looks at it.

const sandbox = startParameter('releases');
const HOST = 'https://releases.example';

export const releaseHost = sandbox ? HOST : '';
export const releaseFetch: typeof fetch = (address, options) =>
  fetch(String(address).replace(HOST, sandbox ?? ''), options);

async function readAll(answer: Response, onProgress: (done: number) => void): Promise<Uint8Array> {
  const pieces: Uint8Array[] = [];
  let done = 0;
  const reader = answer.body?.getReader();
  for (let piece = await reader?.read(); piece && !piece.done; piece = await reader?.read()) {
    pieces.push(piece.value);
    done += piece.value.length;
    onProgress(done);
  }
  return new Uint8Array(await new Blob(pieces as BlobPart[]).arrayBuffer());
}

const hex = (bytes: ArrayBuffer) =>
  [...new Uint8Array(bytes)].map((byte) => byte.toString(16).padStart(2, '0')).join('');

let mayInstall = startParameter('install') !== 'asks';

const updater: AppUpdater = {
  versionCode: Number(startParameter('build') ?? 100),
  versionName: '1.0.0',
  canInstall: () => mayInstall,
  async download({ url, sha256, size }, _, onProgress) {
    const answer = await releaseFetch(url);
    if (!answer.ok) throw new Error(`The update server answered ${answer.status}.`);
    const bytes = await readAll(answer, (done) => onProgress(done, size));
    const found = hex(await crypto.subtle.digest('SHA-256', bytes as BufferSource));
    if (bytes.length !== size || found !== sha256) throw new Error('The update arrived damaged.');
    return url;
  },
  openInstallSettings() {
    mayInstall = true;
  },
  install() {},
};
export const appUpdater: AppUpdater | null = sandbox ? updater : null;
