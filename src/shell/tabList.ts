import type { ReactNode } from 'react';
import { useReplacedTab } from '@/navigation/placement';
import { type PhoneTab, phoneTabs } from '@/registry/faces';
import { useShown } from '@/registry/shown';

/** The tabs of a phone or tablet, in their order; `late` as `useShown` tells. */
export function usePhoneTabs(): { tabs: PhoneTab[]; late: ReactNode } {
  const replaced = useReplacedTab();
  const { shown, late } = useShown(phoneTabs);
  return { tabs: shown.map((tab) => ({ ...tab, hidden: tab.hidden || tab.group === replaced })), late };
}
