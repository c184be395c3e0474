import { type AppUpdater, appUpdater, releaseFetch, releaseHost } from '@/platform/updater';
import { isTV } from '@/theme/flags';
import type { UpdateOffer } from './machine';
import { onReturn } from './store';
import { feedUrl, readFeed, type TvReleaseFeed, tvApkName, tvOffer } from './tvFeed';

/** Where new versions of the whole app come from. */
export type AppUpdates = {
  version: string;
  build: number | null;
  looksByItself: boolean;
  check(): Promise<UpdateOffer | null>;
  /** "permission": the user was sent to the system's settings to allow it. */
  install(
    onProgress: (done: number, total: number) => void,
    onDownloaded: () => void,
  ): Promise<'installer' | 'permission'>;
  canInstall(): boolean;
  openSettings(): void;
  watch(listener: {
    onResume(): void;
    onInstallerClosed(): void;
    installing(): boolean;
    /** The user wants to know whether there is something new. */
    onAsked(): void;
  }): void;
};

/** Finds new app packages in the release feed and hands them to the system's installer. */
function createTvUpdates(updater: AppUpdater, feedAddress: string): AppUpdates {
  let feed: TvReleaseFeed | null = null;
  const read = async () => {
    feed = await readFeed(feedAddress, releaseFetch);
    return feed;
  };
  return {
    version: updater.versionName ?? '0.0.0',
    build: updater.versionCode,
    looksByItself: true,
    check: async () => tvOffer(await read(), updater.versionCode),
    async install(onProgress, onDownloaded) {
      const release = feed ?? (await read());
      const file = await updater.download(release, tvApkName(release), onProgress);
      onDownloaded();
      if (!updater.canInstall()) {
        updater.openInstallSettings();
        return 'permission';
      }
      updater.install(file);
      return 'installer';
    },
    canInstall: updater.canInstall,
    openSettings: updater.openInstallSettings,
    /** The installer and the system's settings lie over the app: it learns of them by coming back. */
    watch({ onResume, onInstallerClosed, installing }) {
      onReturn(() => (installing() ? onInstallerClosed() : onResume()));
    },
  };
}

/** Null where a store brings new versions, and in a build that knows of no release feed. */
export const tvUpdates =
  isTV && appUpdater && releaseHost ? createTvUpdates(appUpdater, feedUrl(releaseHost)) : null;
