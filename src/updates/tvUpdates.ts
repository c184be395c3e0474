import { type AppUpdater, appUpdater, releaseFetch, releaseHost } from '@/platform/updater';
import { isTV } from '@/theme/flags';
import type { UpdateOffer } from './machine';
import { onReturn } from './store';
import { feedUrl, readFeed, type TvReleaseFeed, tvApkName, tvOffer } from './tvFeed';

type Return = { onResume(): void; onInstallerClosed(): void; installing(): boolean };

/** Finds new app packages in the release feed and hands them to the system's installer. */
export function createTvUpdates(updater: AppUpdater, feedAddress: string, ask: typeof fetch = releaseFetch) {
  let feed: TvReleaseFeed | null = null;
  const read = async () => {
    feed = await readFeed(feedAddress, ask);
    return feed;
  };
  return {
    versionName: updater.versionName ?? '0.0.0',
    versionCode: updater.versionCode,
    check: async (): Promise<UpdateOffer> => tvOffer(await read(), updater.versionCode),
    /** "permission": the user was sent to the system's settings to allow it. */
    async install(
      onProgress: (done: number, total: number) => void,
      onDownloaded: () => void,
    ): Promise<'installer' | 'permission'> {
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
    watch({ onResume, onInstallerClosed, installing }: Return): void {
      onReturn(() => (installing() ? onInstallerClosed() : onResume()));
    },
  };
}

/** Null where a store brings new versions, and in a build that knows of no release feed. */
export const tvUpdates =
  isTV && appUpdater && releaseHost ? createTvUpdates(appUpdater, feedUrl(releaseHost)) : null;
