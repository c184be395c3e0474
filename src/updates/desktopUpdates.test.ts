import { expect, test, vi } from 'vitest';

const shell = vi.hoisted(() => ({
  asked: [] as string[],
  tell: (_event: object) => {},
  order: (_command: string) => {},
}));
vi.mock('@/platform/desktop', () => ({
  desktop: {
    desktopPlatform: 'macos',
    appVersion: '1.0.0',
    autoUpdate: false,
    async invoke(command: string) {
      shell.asked.push(command);
      if (command === 'update_download') shell.tell({ type: 'progress', done: 3, total: 9 });
      return command === 'update_check' ? { version: '1.1.0', notes: '- Faster' } : undefined;
    },
    onUpdateEvent: (listener: typeof shell.tell) => {
      shell.tell = listener;
      return () => {};
    },
    onMenuCommand: (listener: typeof shell.order) => {
      shell.order = listener;
    },
  },
}));

test('a desktop is asked from its menu, and starts anew with the update', async () => {
  const { startUpdateChecks, installUpdate, useUpdateStore } = await import('./appUpdates');
  const phases: string[] = [];
  useUpdateStore.subscribe(({ state }) => phases.push(JSON.stringify(state.phase)));
  startUpdateChecks();
  shell.order('check-updates');
  await vi.waitFor(() => expect(useUpdateStore.getState().state.offer?.notes).toEqual(['Faster']));
  await installUpdate();
  expect(shell.asked).toEqual(['update_check', 'update_download', 'update_install_and_relaunch']);
  expect(phases).toContain('{"kind":"downloading","done":3,"total":9}');
  expect(phases.at(-1)).toBe('{"kind":"installing"}');
});
