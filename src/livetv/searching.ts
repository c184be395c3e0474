import { useIsFocused } from 'expo-router';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { TextInput, View } from 'react-native';
import { focusView } from '@/tvfocus/engine';
import { useTvBack } from '@/tvfocus/remote';
import { useSearchText } from '@/ui/searchInput';
import { takeChannelSearch } from './searchRequest';

const SEARCH_DELAY_MS = 120;

/** The search of Live TV: what is typed, and whether it takes the channels' place. */
export function useSearching() {
  const field = useRef<TextInput>(null);
  /** Where the column beside the channels has its search. */
  const entry = useRef<View>(null);
  const { query, hasText, fieldKey, inputProps, set, clear } = useSearchText(SEARCH_DELAY_MS, field);
  const [isOpen, setOpen] = useState(false);
  const isShown = useIsFocused();

  const open = () => {
    setOpen(true);
    field.current?.focus();
  };
  const leave = () => {
    setOpen(false);
    clear();
  };
  const takeRequest = useEffectEvent(() => {
    if (takeChannelSearch()) open();
  });
  useEffect(() => {
    if (isShown) takeRequest();
  }, [isShown]);
  useTvBack(isShown && isOpen, () => {
    // First of all: while nothing has the focus, the page would bring it elsewhere.
    focusView(entry.current);
    leave();
  });
  return {
    isOn: isOpen || hasText,
    isOpen,
    hasText,
    query: isOpen || hasText ? query : '',
    entry,
    field: { key: fieldKey, inputProps },
    set,
    clear,
    open,
    leave,
    /** The field got the focus by itself. */
    noteOpen: () => setOpen(true),
    focusField: () => field.current?.focus(),
  };
}

export type Searching = ReturnType<typeof useSearching>;
