import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { useSession } from '@/accounts/session';
import { useOffline } from '@/net/reachability';
import { createStyles, useStyles } from '@/theme/theme';
import { radius, spacing } from '@/theme/tokens';
import { syncPlay } from '@/together/controllers';
import { groupStateLabel, type SyncPlayGroup } from '@/together/serverGroups';
import { mergeSessions } from '@/together/sessions';
import { pastLobby, togetherState, useTogetherStore } from '@/together/store';
import { useLooksOut } from './homeInFront';
import { Invitation, Invitations } from './invitation';
import { joinGroup } from './joinGroup';
import { Person } from './person';

/** The server tells nobody of a new group: somebody has to look, and less often while there is none. */
const LOOK_EVERY_MS = 20_000;
const LOOK_AT_LEAST_MS = 120_000;

/** On Home: friends are together on the server, and one press joins them. */
export function GroupsCard() {
  const isTogether = useTogetherStore(pastLobby);
  const groups = useGroups();
  const isOffline = useOffline();
  const looks = useLooksOut() && !isOffline;
  // Until then the groups may be those of another account.
  const [hasLooked, setLooked] = useState(false);
  useEffect(() => {
    if (!looks) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let pause = LOOK_EVERY_MS;
    let isOver = false;
    const look = async () => {
      await syncPlay().refreshGroups();
      if (isOver) return;
      const { groups: found, error } = togetherState().syncplay;
      setLooked(!error);
      timer = setTimeout(look, found.length && !error ? LOOK_EVERY_MS : pause);
      pause = Math.min(2 * pause, LOOK_AT_LEAST_MS);
    };
    void look();
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }, [looks]);
  if (isTogether || isOffline || !hasLooked) return null;
  return (
    <Invitations>
      {groups.map((group) => (
        <GroupInvitation key={group.id} group={group} />
      ))}
    </Invitations>
  );
}

/** Whoever hosts a room nearby as well shows there. */
function useGroups(): SyncPlayGroup[] {
  const hosts = useTogetherStore((state) => state.hosts);
  const groups = useTogetherStore(({ syncplay }) => syncplay.groups);
  const session = useSession();
  const server = { serverId: session?.serverId, serverName: session?.serverName };
  const apart = mergeSessions(hosts, groups, server).filter(({ peerId }) => !peerId);
  return groups.filter(({ id }) => apart.some(({ groupId }) => groupId === id));
}

function GroupInvitation({ group }: { group: SyncPlayGroup }) {
  const { id, name, state, participants } = group;
  const [isJoining, setJoining] = useState(false);
  const join = () => {
    setJoining(true);
    void joinGroup(id).finally(() => setJoining(false));
  };
  return (
    <Invitation
      picture={<People names={participants} />}
      title={name}
      detail={[groupStateLabel(state), participants.join(', ')].filter(Boolean).join(' · ')}
      isJoining={isJoining}
      join={join}
    />
  );
}

const MOST_FACES = 3;

/** Side by side, as on a sofa. */
function People({ names }: { names: readonly string[] }) {
  const styles = useStyles(makeStyles);
  return (
    <View style={styles.people}>
      {names.slice(0, MOST_FACES).map((name, at) => (
        <View key={name} style={[styles.person, at > 0 && styles.close]}>
          <Person name={name} size={32} />
        </View>
      ))}
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  people: { flexDirection: 'row' },
  person: { borderRadius: radius.pill, borderWidth: 2, borderColor: c.surface2 },
  close: { marginLeft: -spacing.md },
}));
