import { create } from 'zustand';
import type { ColorPalette } from '@/theme/tokens';
import { motion } from '@/theme/tokens';
import type { IconName } from './icon';

export type ToastAction = { label: string; onPress: () => void };
export type ToastOptions = {
  icon?: IconName;
  action?: ToastAction;
  /** What somebody has written: it shows whole, and as long as it takes to look up and read it. */
  isMessage?: boolean;
};
export type Toast = ToastOptions & { id: number; text: string };

type ToastState = {
  current: Toast | null;
  /** Returns its id. */
  show(text: string, options?: ToastOptions): number;
  /** With an id, hides only that toast: an old timer never takes a newer one away. */
  hide(id?: number): void;
};

let lastId = 0;

export const useToastStore = create<ToastState>((set) => ({
  current: null,
  show(text, options) {
    lastId += 1;
    set({ current: { id: lastId, text, ...options } });
    return lastId;
  },
  hide: (id) => set((s) => (id === undefined || s.current?.id === id ? { current: null } : s)),
}));

/** Tells the outcome of an action. There is one toast at a time; a new one replaces it. */
export function toast(text: string, options?: ToastOptions) {
  useToastStore.getState().show(text, options);
}

/** Tells that something went wrong. */
export const toastWarning = (text: string): void => toast(text, { icon: 'exclamationmark.triangle' });

const MESSAGE_MS = 15_000;

export function toastDuration({ action, isMessage }: Toast, onTv = false): number {
  if (isMessage) return MESSAGE_MS;
  if (!action) return motion.duration.toast;
  return onTv ? 10_000 : 6_000;
}

export function toastTakesFocus({ action }: Toast, onNativeTv: boolean, textFieldFocused: boolean): boolean {
  return onNativeTv && !!action && !textFieldFocused;
}

export type ToastLook = { glass: 'dark' | 'auto'; text: string };

export function toastLook(overMedia: boolean, c: ColorPalette): ToastLook {
  return overMedia ? { glass: 'dark', text: c.textOnMedia } : { glass: 'auto', text: c.text };
}
