import { openTogetherSheet, pastLobby, useTogetherStore } from '@/together/store';
import { HeaderPill } from '@/ui/headerPill';

export function TogetherHeaderButton() {
  const isTogether = useTogetherStore(pastLobby);
  return (
    <HeaderPill
      icon={isTogether ? 'person.2.fill' : 'person.2'}
      label="Together"
      hint="Join or start a session"
      onPress={() => openTogetherSheet('hub')}
    />
  );
}
