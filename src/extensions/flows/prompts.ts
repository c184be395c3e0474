import { create } from 'zustand';
import type { Option } from '../format/calls';
import { useExtensions } from '../store';

type Question = { title: string; message?: string };
type ConfirmQuestion = Question & { action: string; destructive?: boolean };
type TextQuestion = Question & {
  placeholder?: string;
  initial?: string;
  /** The text doesn't show while it is typed. */
  secret?: boolean;
};
type ChoiceQuestion = Question & { initial?: string; load(): Promise<Option[]> };

/** `resolve` takes one answer; closing the sheet gives false or null. */
export type ExtensionPrompt = { id: number } & (
  | (ConfirmQuestion & { kind: 'confirm'; resolve(answer: boolean): void })
  | (TextQuestion & { kind: 'text'; resolve(answer: string | null): void })
  | (ChoiceQuestion & { kind: 'choice'; resolve(answer: string | null): void })
);

/** The one question that is open. */
export const usePrompt = create<{ current: ExtensionPrompt | null }>()(() => ({ current: null }));

let lastId = 0;

export function cancelPrompt(): void {
  const { current } = usePrompt.getState();
  if (current?.kind === 'confirm') current.resolve(false);
  else current?.resolve(null);
}

/** Whoever still waits for an answer hears that there will be none. */
function ask<T>(open: (id: number, resolve: (answer: T) => void) => ExtensionPrompt): Promise<T> {
  cancelPrompt();
  return new Promise((settle) => {
    const id = ++lastId;
    const resolve = (answer: T) => {
      if (usePrompt.getState().current?.id !== id) return;
      usePrompt.setState({ current: null });
      settle(answer);
    };
    usePrompt.setState({ current: open(id, resolve) });
  });
}

export const askConfirm = (question: ConfirmQuestion): Promise<boolean> =>
  ask((id, resolve) => ({ ...question, id, kind: 'confirm', resolve }));
export const askText = (question: TextQuestion): Promise<string | null> =>
  ask((id, resolve) => ({ ...question, id, kind: 'text', resolve }));
export const askChoice = (question: ChoiceQuestion): Promise<string | null> =>
  ask((id, resolve) => ({ ...question, id, kind: 'choice', resolve }));

// A question for one user must not be answered by the next.
useExtensions.subscribe(({ account }, before) => {
  if (account !== before.account) cancelPrompt();
});
