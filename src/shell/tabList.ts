import { useReplacedTab } from '@/navigation/placement';
import { type PhoneTab, phoneTabs, useShown } from '@/registry/faces';

/** The tabs of a phone or tablet, in their order. */
export function usePhoneTabs(): PhoneTab[] {
  const replaced = useReplacedTab();
  return useShown(phoneTabs).map((tab) => ({ ...tab, hidden: tab.hidden || tab.group === replaced }));
}
