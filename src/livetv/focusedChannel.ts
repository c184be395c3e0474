import { create } from 'zustand';
import type { ProviderChannel } from '@/iptv/merged';

// The channel on which a TV's focus rests, for the pane beside the list.

const SETTLE_MS = 120;

/** `view`: what Live TV showed then, a provider or "*all". */
type Focused = { view: string | null; row: ProviderChannel | null };
const useFocused = create<Focused>()(() => ({ view: null, row: null }));

let timer: ReturnType<typeof setTimeout> | undefined;

/** Rows that the focus only runs past never show. */
export function focusChannel(view: string | null, row: ProviderChannel): void {
  clearTimeout(timer);
  timer = setTimeout(() => useFocused.setState({ view, row }), SETTLE_MS);
}

export const useFocusedChannel = (view: string | null): ProviderChannel | null =>
  useFocused((focused) => (focused.view === view ? focused.row : null));
