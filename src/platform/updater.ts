import { requireOptionalNativeModule } from 'expo';

type Module = {
  info(): { selfUpdate?: boolean; versionCode?: number; versionName?: string };
  canInstall(): boolean;
  /** Rejects what hasn't this size, digest and signature. */
  download(url: string, sha256: string, size: number, fileName: string): Promise<string>;
  openInstallSettings(): string;
  /** False where nothing installs packages. */
  install(file: string): boolean;
  addListener(
    event: 'onProgress',
    listener: (progress: { done: number; total: number }) => void,
  ): { remove(): void };
};

export type AppUpdater = {
  versionCode: number;
  versionName: string | null;
  canInstall(): boolean;
  download(
    release: { url: string; sha256: string; size: number },
    fileName: string,
    onProgress: (done: number, total: number) => void,
  ): Promise<string>;
  openInstallSettings(): void;
  install(file: string): void;
};

/** Where new versions are published; empty in a build that isn't told. */
export const releaseHost = (process.env.EXPO_PUBLIC_RELEASES ?? '').replace(/\/+$/, '');
export const releaseFetch: typeof fetch = (...request) => fetch(...request);

function findUpdater(): AppUpdater | null {
  const module = requireOptionalNativeModule<Module>('QuorvaneUpdater');
  if (!module) return null;
  try {
    const { selfUpdate, versionCode, versionName } = module.info();
    if (selfUpdate !== true || typeof versionCode !== 'number') return null;
    return {
      versionCode,
      versionName: versionName || null,
      canInstall() {
        try {
          return module.canInstall();
        } catch {
          return false;
        }
      },
      async download({ url, sha256, size }, fileName, onProgress) {
        const progress = module.addListener('onProgress', ({ done, total }) => onProgress(done, total));
        try {
          return await module.download(url, sha256, size, fileName);
        } finally {
          progress.remove();
        }
      },
      openInstallSettings: () => void module.openInstallSettings(),
      install(file) {
        if (!module.install(file)) throw new Error('This device has no installer for packages.');
      },
    };
  } catch {
    return null;
  }
}

/** Puts new versions of the whole app in. Null in a build that a store keeps up to date. */
export const appUpdater: AppUpdater | null = findUpdater();
