import { router } from 'expo-router';
import { beforeEach, expect, test, vi } from 'vitest';
import { desktop } from '../desktop';
import { connectDesktop } from './desktopShell';

const invoke = vi.fn(async (command: string, _args?: object): Promise<unknown> => {
  if (command === 'desktop_take_links') return ['quorvane://a', 'quorvane://b'];
  if (command === 'iptv_fetch') return [1, 2];
  throw new Error('Refused');
});

function connect(platform: string) {
  window.__QUORVANE_PLATFORM__ = platform;
  return connectDesktop({ invoke });
}
beforeEach(() => void vi.clearAllMocks());

test('a browser has no shell, and nothing is changed there', () => {
  expect(desktop).toBeNull();
  expect(window.__quorvaneDesktop).toBeUndefined();
  expect(document.documentElement.className).not.toContain('qv-desktop');
});

test('the shell hears commands in its own words, and its events come in', async () => {
  const { mpv, localPath, assetUrl, iptvFetch, onMenuCommand } = connect('macos');
  expect(invoke.mock.calls.map(([command]) => command)).toEqual([
    'mpv_command',
    'mpv_set_video_visible',
    'now_playing_clear',
  ]);
  await mpv.set('pause', true).catch(() => {});
  await mpv.set('speed', 1.5).catch(() => {});
  expect(invoke.mock.calls.slice(-2).map(([, args]) => args)).toEqual([
    { name: 'pause', value: 'yes' },
    { name: 'speed', value: '1.5' },
  ]);
  expect(await iptvFetch('http://tv', null, 9)).toEqual(new Uint8Array([1, 2]));
  expect(localPath('file:///My%20films/a.mkv')).toBe('/My films/a.mkv');
  expect(localPath(assetUrl('/My films/'))).toBe('/My films');
  const heard = vi.fn();
  const stop = onMenuCommand(heard);
  window.__quorvaneDesktop?.menu?.('library' as never);
  stop();
  window.__quorvaneDesktop?.menu?.('check-updates' as never);
  expect(heard.mock.calls).toEqual([['library']]);
  expect(router.navigate).toHaveBeenCalledExactlyOnceWith('/libraries');
});

test('Windows has its keys', () => {
  connect('windows');
  const press = (init: KeyboardEventInit) => {
    const event = new KeyboardEvent('keydown', { cancelable: true, ...init });
    window.dispatchEvent(event);
    return event.defaultPrevented;
  };
  expect([press({ key: 'F', ctrlKey: true }), press({ key: 'f' })]).toEqual([true, false]);
  expect(router.navigate).toHaveBeenCalledExactlyOnceWith('/search');
  press({ key: 'F11' });
  expect(invoke).toHaveBeenLastCalledWith('desktop_toggle_fullscreen', undefined);
});

test('links that wait are opened, then and whenever the shell says so', async () => {
  const opened: string[] = [];
  const stop = connect('macos').takeLinks((link) => opened.push(link));
  await vi.waitFor(() => expect(opened).toEqual(['quorvane://a', 'quorvane://b']));
  window.__quorvaneLink?.();
  await vi.waitFor(() => expect(opened).toHaveLength(4));
  stop();
  expect(window.__quorvaneLink).toBeUndefined();
});
