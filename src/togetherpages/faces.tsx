import {
  homeButtons,
  homeCards,
  hosts,
  miniPlayerChips,
  playerPills,
  profileRows,
  services,
  tabBars,
} from '@/registry/faces';
import { roomPeople } from '@/together/people';
import { offerLastSession } from '@/together/savedSession';
import { openTogetherSheet, useTogetherStore } from '@/together/store';
import { homeTogether, nearbySupported, syncPlaySupported } from '@/together/support';
import { counted } from '@/ui/format';
import { TogetherChip } from './chip';
import { GroupsCard } from './groupsCard';
import { TogetherHeaderButton } from './homeButton';
import { NearbyHomeCard } from './nearbyCard';
import { TogetherPill } from './pill';
import { RoomBar } from './roomBar';
import { TogetherSheetHost } from './sheet';

function detailFor(people: number | null): string | null {
  if (people === null) return null;
  if (people === 0) return 'In a session';
  return `In a session · ${counted(people, 'person', 'people')}`;
}

function useTogetherRow() {
  const people = useTogetherStore(roomPeople);
  return {
    icon: 'person.2',
    label: 'Together',
    detail: detailFor(people),
    onPress: () => openTogetherSheet(people === null ? 'hub' : 'room'),
  } as const;
}

if (homeTogether) {
  profileRows.register({ id: 'together', order: 20, useShown: useTogetherRow });
  homeButtons.register({ id: 'together', order: 20, component: () => <TogetherHeaderButton /> });
  if (nearbySupported) homeCards.register({ id: 'nearby', order: 10, component: () => <NearbyHomeCard /> });
  if (syncPlaySupported) homeCards.register({ id: 'groups', order: 20, component: () => <GroupsCard /> });
  tabBars.register({ id: 'room', component: () => <RoomBar /> });
  playerPills.register({ id: 'together', component: (props) => <TogetherPill {...props} /> });
  miniPlayerChips.register({ id: 'together', component: () => <TogetherChip /> });
  if (nearbySupported) services.register({ id: 'nearby', signedIn: false, start: () => offerLastSession() });
  hosts.register({ id: 'together', order: 50, signedIn: false, component: () => <TogetherSheetHost /> });
}
