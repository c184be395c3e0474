import { expect, it } from 'vitest';
import { toast, toastDuration, toastTakesFocus, useToastStore } from './toast';

it('replaces the toast on screen, which an old timer then leaves alone', () => {
  toast('first');
  const first = useToastStore.getState().current;
  toast('second', { icon: 'checkmark' });
  useToastStore.getState().hide(first?.id);
  expect(useToastStore.getState().current).toMatchObject({ text: 'second', icon: 'checkmark' });
  useToastStore.getState().hide();
  expect(useToastStore.getState().current).toBeNull();
});

it('gives time to a message, and time and focus to an action', () => {
  const plain = { id: 1, text: 'Saved' };
  const undo = { ...plain, action: { label: 'Undo', onPress() {} } };
  const message = { id: 1, text: 'Dinner is ready', isMessage: true };
  expect([plain, undo, message].map((it) => [toastDuration(it), toastDuration(it, true)])).toEqual([
    [3200, 3200],
    [6000, 10_000],
    [15_000, 15_000],
  ]);
  expect(toastTakesFocus(undo, true, false)).toBe(true);
  expect([toastTakesFocus(plain, true, false), toastTakesFocus(undo, true, true)]).toEqual([false, false]);
});
