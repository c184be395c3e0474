import { Avatar } from '@/ui/avatar';

/** Who is there, by the first letter: of others only the name is known. */
export const Person = ({ name, size }: { name: string; size: number }) => (
  <Avatar
    size={size}
    session={{ serverId: '', serverUrl: '', userId: '', userName: name, userImageTag: null, key: null }}
  />
);
