import type { Page } from '@playwright/test';

type Buttons = Record<string, (details: { action: string; seekTime?: number }) => void>;

/** To run in the page before the app: keeps what the app wants done for each button of the lock screen. */
export function recordLockScreen(): void {
  const buttons: Record<string, unknown> = {};
  Object.assign(window, { lockScreenButtons: buttons });
  const { mediaSession } = navigator;
  mediaSession.setActionHandler = (name, act) => {
    buttons[name] = act ?? undefined;
  };
}

/** `seconds`: for "seekto". */
export const pressLockScreen = (page: Page, action: string, seconds?: number): Promise<void> =>
  page.evaluate(
    ([name, seekTime]) =>
      (window as unknown as { lockScreenButtons: Buttons }).lockScreenButtons[name]?.({
        action: name,
        seekTime,
      }),
    [action, seconds] as const,
  );
