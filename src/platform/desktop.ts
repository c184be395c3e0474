import type { DesktopShell } from './web/desktopShell';

/** The native window around the app's web build. Android has none. */
export const desktop = null as DesktopShell | null;
