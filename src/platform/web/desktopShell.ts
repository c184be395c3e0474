import { type Href, router } from 'expo-router';
import { dressDesktop, shadeTitleBar } from './desktopWindow';

// The other side is a program of its own: a window that shows this page, with a player, menus, updates and files. It puts
// an object on the window before the page loads, and calls back through another.

type Bridge = { invoke(command: string, args?: object): Promise<unknown> };
declare global {
  interface Window {
    __QUORVANE_SHELL__?: Bridge;
    __QUORVANE_MPV__?: unknown;
    __QUORVANE_DATA_DIR__?: string;
    __QUORVANE_VERSION__?: string;
    __QUORVANE_AUTO_UPDATE__?: unknown;
    __QUORVANE_PLATFORM__?: string;
    __quorvaneDesktop?: Record<string, (told: never) => void>;
    __quorvaneLink?: () => void;
  }
}

function createCalls<T>() {
  const listeners = new Set<(told: T) => void>();
  return {
    tell: (told: T): void => {
      for (const listener of [...listeners]) listener(told);
    },
    listen(listener: (told: T) => void): () => void {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}

const PAGES: Record<string, string | undefined> = {
  settings: '/settings',
  search: '/search',
  home: '/',
  library: '/libraries',
  music: '/music',
};

/** Windows has no menu bar for these. */
const KEYS: Record<string, string | undefined> = {
  ',': 'settings',
  f: 'search',
  '1': 'home',
  '2': 'library',
  '3': 'music',
  '[': 'back',
};

const quietly = (work: Promise<unknown>) => void work.catch(() => {});

const ASSETS = { windows: 'http://asset.localhost/', macos: 'asset://localhost/' };

export function connectDesktop(bridge: Bridge) {
  const desktopPlatform = window.__QUORVANE_PLATFORM__ === 'windows' ? 'windows' : 'macos';
  const assets = ASSETS[desktopPlatform];
  const invoke = (command: string, args?: object) => bridge.invoke(command, args);
  const mpvEvents = createCalls<unknown>();
  const downloads = createCalls<unknown>();
  const updates = createCalls<{ type?: string; done?: number; total?: number }>();
  const nearbyEvents = createCalls<unknown>();
  const remoteKeys = createCalls<unknown>();
  const menu = createCalls<string>();

  const obey = (command: string): void => {
    menu.tell(command);
    const page = PAGES[command];
    if (page) router.navigate(page as Href);
    else if (command === 'back' && router.canGoBack()) router.back();
  };

  const mpv = {
    command: (...args: unknown[]) => invoke('mpv_command', { args: args.map(String) }),
    set: (name: string, value: unknown) =>
      invoke('mpv_set_property', {
        name,
        value: typeof value === 'boolean' ? (value ? 'yes' : 'no') : String(value),
      }),
    get: (name: string) => invoke('mpv_get_property', { name }),
    setVideoVisible: (visible: boolean) => invoke('mpv_set_video_visible', { visible }),
    subscribe: mpvEvents.listen,
  };
  const nowPlaying = {
    update: (info: object) => invoke('now_playing_update', { info }),
    clear: () => invoke('now_playing_clear'),
    onRemote: remoteKeys.listen,
  };
  const desktopWindow = { toggleFullscreen: () => invoke('desktop_toggle_fullscreen') };

  const pressed = (event: KeyboardEvent): void => {
    const { key, ctrlKey, altKey, metaKey, shiftKey } = event;
    const isCtrl = ctrlKey && !altKey && !metaKey && !shiftKey;
    const command = isCtrl
      ? KEYS[key.toLowerCase()]
      : altKey && !ctrlKey && key === 'ArrowLeft'
        ? 'back'
        : undefined;
    const reloads = isCtrl && key.toLowerCase() === 'r';
    const fills = key === 'F11' && !ctrlKey && !altKey;
    if (!command && !reloads && !fills) return;
    event.preventDefault();
    if (reloads) location.reload();
    else if (fills) quietly(desktopWindow.toggleFullscreen());
    else if (command) obey(command);
  };

  window.__quorvaneDesktop = {
    mpv: mpvEvents.tell,
    menu: obey,
    download: downloads.tell,
    remote: remoteKeys.tell,
    update: updates.tell,
    nearby: nearbyEvents.tell,
  };
  dressDesktop(desktopPlatform);
  if (desktopPlatform === 'windows') addEventListener('keydown', pressed, true);
  // What an earlier page left playing.
  quietly(mpv.command('stop'));
  quietly(mpv.setVideoVisible(false));
  quietly(nowPlaying.clear());

  return {
    hasMpv: window.__QUORVANE_MPV__ === true,
    dataDir: window.__QUORVANE_DATA_DIR__ || null,
    appVersion: window.__QUORVANE_VERSION__ || null,
    autoUpdate: window.__QUORVANE_AUTO_UPDATE__ === true,
    desktopPlatform,
    invoke,
    onDownloadEvent: downloads.listen,
    onUpdateEvent: updates.listen,
    onNearbyEvent: nearbyEvents.listen,
    onMenuCommand: menu.listen,
    nowPlaying,
    mpv,
    desktopWindow,
    async iptvFetch(url: string, userAgent: string | null, maxBytes: number): Promise<Uint8Array> {
      return new Uint8Array(
        (await invoke('iptv_fetch', { url, userAgent, maxBytes })) as ArrayBuffer | number[],
      );
    },
    assetUrl: (path: string) => assets + encodeURIComponent(path.replace(/\/+$/, '')),
    localPath(url: string): string {
      const start = [assets, 'file://'].find((it) => url.startsWith(it));
      return start ? decodeURIComponent(url.slice(start.length)) : url;
    },
    /** The native player draws beneath the page: lets it be seen through this element. Returns what ends that. */
    showVideoThrough(element: Element): () => void {
      const path: Element[] = [];
      for (let it: Element | null = element; it && it !== document.body; it = it.parentElement) path.push(it);
      for (const it of path) it.setAttribute('data-qv-mpv-path', '');
      document.documentElement.classList.add('qv-mpv-video');
      quietly(mpv.setVideoVisible(true));
      return () => {
        for (const it of path) it.removeAttribute('data-qv-mpv-path');
        document.documentElement.classList.remove('qv-mpv-video');
        shadeTitleBar(null);
        quietly(mpv.setVideoVisible(false));
      };
    },
    setTitleBarShade: shadeTitleBar,
    /** Hands over links that were opened while the app ran, or started it. Returns what ends that. */
    takeLinks(open: (link: string) => void): () => void {
      const take = () =>
        quietly(
          invoke('desktop_take_links').then((links) => {
            for (const link of links as string[]) open(link);
          }),
        );
      window.__quorvaneLink = take;
      take();
      return () => {
        window.__quorvaneLink = undefined;
      };
    },
  };
}
export type DesktopShell = ReturnType<typeof connectDesktop>;
