import { profileRows } from '@/registry/faces';
import { roomPeople } from '@/together/people';
import { openTogetherSheet, useTogetherStore } from '@/together/store';
import { homeTogether } from '@/together/support';
import { counted } from '@/ui/format';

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

if (homeTogether) profileRows.register({ id: 'together', order: 20, useShown: useTogetherRow });
