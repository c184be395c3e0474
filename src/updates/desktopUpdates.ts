import { isObject } from '@/basics/guards';
import { desktop } from '@/platform/desktop';
import type { UpdateOffer } from './machine';
import type { AppUpdates } from './tvUpdates';
import { parseReleaseNotes } from './versions';

const textOf = (value: unknown) => (typeof value === 'string' ? value : null);

/** A window on macOS brings its own new versions; Windows has a store for that. */
export const desktopUpdates: AppUpdates | null =
  desktop?.desktopPlatform === 'macos' && desktop.appVersion !== null
    ? createDesktopUpdates(desktop, desktop.appVersion)
    : null;

function createDesktopUpdates(
  { invoke, onUpdateEvent, onMenuCommand, autoUpdate }: NonNullable<typeof desktop>,
  version: string,
): AppUpdates {
  return {
    version,
    build: null,
    looksByItself: autoUpdate,
    async check(): Promise<UpdateOffer | null> {
      const found = await invoke('update_check');
      if (!isObject(found) || typeof found.version !== 'string') return null;
      return {
        version: found.version,
        notes: parseReleaseNotes(textOf(found.notes)),
        date: textOf(found.date),
      };
    },
    async install(onProgress, onDownloaded) {
      const stop = onUpdateEvent(({ type, done = 0, total = 0 }) => {
        if (type === 'progress') onProgress(done, total);
      });
      try {
        await invoke('update_download');
      } finally {
        stop();
      }
      onDownloaded();
      await invoke('update_install_and_relaunch');
      return 'installer';
    },
    canInstall: () => true,
    openSettings() {},
    watch: ({ onAsked }) =>
      void onMenuCommand((command) => {
        if (command === 'check-updates') onAsked();
      }),
  };
}
