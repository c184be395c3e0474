import { connectDesktop, type DesktopShell } from './web/desktopShell';

/** Null in an ordinary browser. */
export const desktop: DesktopShell | null = window.__QUORVANE_SHELL__
  ? connectDesktop(window.__QUORVANE_SHELL__)
  : null;
