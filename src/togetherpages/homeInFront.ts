import { useLookedAt } from '@/navigation/lookedAt';
import { pastLobby, useTogetherStore } from '@/together/store';

/** Home is looked at by somebody who is in no session and has no sheet open. */
export function useLooksOut(): boolean {
  const isLookedAt = useLookedAt();
  const isFree = useTogetherStore((state) => !pastLobby(state) && !state.sheet.open);
  return isLookedAt && isFree;
}
