import { type RefObject, startTransition, useEffect, useRef, useState } from 'react';
import type { TextInput } from 'react-native';

type Timer = ReturnType<typeof setTimeout>;

export type SearchInputOptions = {
  /** The pause after the last change before its query is reported. */
  delayMs: number;
  onQuery(query: string): void;
  onHasText(hasText: boolean): void;
};

export type SearchInput = {
  change(text: string): void;
  /** Reports the text as it stands, without waiting. */
  now(): void;
  cancel(): void;
  text(): string;
};

/** Turns typing into queries: one for each pause, at once for an emptied field, never the same twice. */
export function createSearchInput({ delayMs, onQuery, onHasText }: SearchInputOptions): SearchInput {
  let raw = '';
  let query: string | null = null;
  let hasText: boolean | null = null;
  let timer: Timer | undefined;

  const report = () => {
    clearTimeout(timer);
    const next = raw.trim();
    if (next === query) return;
    query = next;
    onQuery(next);
  };

  return {
    change(text) {
      raw = text;
      const filled = text.trim() !== '';
      if (filled !== hasText) {
        hasText = filled;
        onHasText(filled);
      }
      if (!filled) return report();
      clearTimeout(timer);
      timer = setTimeout(report, delayMs);
    },
    now: report,
    cancel: () => clearTimeout(timer),
    text: () => raw,
  };
}

/** A search field: spread `inputProps` into an uncontrolled text input with `fieldKey` as its key. */
export function useSearchText(delayMs: number, ref?: RefObject<TextInput | null>) {
  const [query, setQuery] = useState('');
  const [hasText, setHasText] = useState(false);
  const [field, setField] = useState({ key: 0, text: '' });
  const ownRef = useRef<TextInput>(null);
  const inputRef = ref ?? ownRef;
  const [input] = useState(() =>
    createSearchInput({
      delayMs,
      onQuery: (next) => startTransition(() => setQuery(next)),
      onHasText: setHasText,
    }),
  );
  useEffect(() => input.cancel, [input]);

  return {
    query,
    hasText,
    fieldKey: field.key,
    inputProps: { ref: inputRef, defaultValue: field.text, onChangeText: input.change },
    change: input.change,
    now: input.now,
    /** Fills the field: the input is made anew, showing the text. */
    set(text: string) {
      input.change(text);
      input.now();
      setField((old) => ({ key: old.key + 1, text }));
    },
    clear() {
      input.change('');
      inputRef.current?.clear();
      setField((old) => ({ ...old, text: '' }));
    },
  };
}
