// How the page looks in a native window of its own: no text to select, and a strip by which the window is dragged.

/** Its height. Windows draws one of its own. */
const TITLE_BAR = { windows: 0, macos: 28 };
const STRIP = 'qv-titlebar';

const styleFor = (bar: number) => `
.qv-desktop body { background: #0B0B0E; user-select: none; -webkit-user-select: none; }
.qv-desktop :is(input, textarea) { user-select: text; -webkit-user-select: text; }
.qv-desktop #root { position: fixed; inset: ${bar}px 0 0; }
.qv-desktop.qv-fullscreen #root { top: 0; }
#${STRIP} { position: fixed; inset: 0 0 auto; height: ${bar}px; z-index: 2147483647; transition: background 160ms; }
.qv-fullscreen #${STRIP} { display: none; }
.qv-mpv-video, .qv-mpv-video body { background: transparent !important; }
.qv-mpv-video [data-qv-mpv-path] { background: none transparent !important; }
.qv-mpv-video :has(~ [data-qv-mpv-path]) { visibility: hidden !important; }
.qv-mpv-video :has(~ [data-qv-mpv-path]) * { visibility: hidden !important; }
`;

export function dressDesktop(platform: keyof typeof TITLE_BAR): void {
  const root = document.documentElement;
  root.classList.add('qv-desktop');
  const style = document.createElement('style');
  style.textContent = styleFor(TITLE_BAR[platform]);
  document.head.append(style);
  if (platform === 'windows') return;
  const strip = document.createElement('div');
  strip.id = STRIP;
  strip.setAttribute('data-shell-drag', '');
  if (document.body) document.body.append(strip);
  else addEventListener('DOMContentLoaded', () => document.body.append(strip));
  const follow = () => root.classList.toggle('qv-fullscreen', innerHeight >= screen.height - 1);
  follow();
  addEventListener('resize', follow);
}

/** Null lets the page show. */
export function shadeTitleBar(colour: string | null): void {
  const strip = document.getElementById(STRIP);
  if (strip) strip.style.background = colour ?? 'transparent';
}
