import { useIsFocused } from 'expo-router';
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { useOffline } from '@/net/reachability';
import { useAppActive } from '@/platform/appState';
import { useLayout } from '@/theme/layout';
import { font } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { radius, sizes, spacing, type } from '@/theme/tokens';
import { syncPlay } from '@/together/controllers';
import { groupStateLabel, type SyncPlayGroup } from '@/together/serverGroups';
import { pastLobby, useTogetherStore } from '@/together/store';
import { Button } from '@/ui/button';
import { joinGroup } from './joinGroup';
import { Person } from './sections';

/** The server tells nobody of a new group: somebody has to look. */
const LOOK_EVERY_MS = 20_000;
const MOST_SHOWN = 3;

/** On Home: friends watch something, and one press joins them. */
export function GroupsCard() {
  const styles = useStyles(makeStyles);
  const { gutter } = useLayout();
  const isBusy = useTogetherStore((state) => pastLobby(state) || state.sheet.open);
  const groups = useTogetherStore(({ syncplay }) => syncplay.groups);
  useLookOut(!isBusy);
  if (isBusy || !groups.length) return null;
  const more = groups.length - MOST_SHOWN;
  return (
    <View accessibilityRole="summary" style={[styles.card, { marginHorizontal: gutter }]}>
      {groups.slice(0, MOST_SHOWN).map((group) => (
        <GroupRow key={group.id} group={group} />
      ))}
      {more > 0 && <Text style={styles.detail}>{`+${more} more in Together`}</Text>}
    </View>
  );
}

/** While Home is looked at. */
function useLookOut(wanted: boolean): void {
  const isFocused = useIsFocused();
  const isActive = useAppActive();
  const isOffline = useOffline();
  const looks = wanted && isFocused && isActive && !isOffline;
  useEffect(() => {
    if (!looks) return;
    const look = () => void syncPlay().refreshGroups();
    look();
    const timer = setInterval(look, LOOK_EVERY_MS);
    return () => clearInterval(timer);
  }, [looks]);
}

const PERSON = 32;

function GroupRow({ group }: { group: SyncPlayGroup }) {
  const styles = useStyles(makeStyles);
  const { id, name, state, participants } = group;
  const [isJoining, setJoining] = useState(false);
  const join = () => {
    setJoining(true);
    void joinGroup(id).finally(() => setJoining(false));
  };
  return (
    <View style={styles.row}>
      <View style={styles.people}>
        {participants.slice(0, 3).map((person, at) => (
          <View key={person} style={[styles.person, at > 0 && styles.behind]}>
            <Person name={person} size={PERSON} />
          </View>
        ))}
      </View>
      <View style={styles.texts}>
        <Text numberOfLines={1} style={styles.name}>
          {name}
        </Text>
        <Text numberOfLines={1} style={styles.detail}>
          {[groupStateLabel(state), participants.join(', ')].filter(Boolean).join(' · ')}
        </Text>
      </View>
      <Button
        title="Join"
        variant="small"
        accessibilityLabel={`Join ${name}`}
        loading={isJoining}
        onPress={join}
      />
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  card: {
    maxWidth: sizes.sheetMaxWidth,
    gap: spacing.md,
    marginBottom: spacing.lg,
    padding: spacing.lg,
    borderRadius: radius.lg,
    backgroundColor: c.surface2,
  },
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  people: { flexDirection: 'row' },
  person: { borderRadius: radius.pill, borderWidth: 2, borderColor: c.surface2 },
  behind: { marginLeft: -spacing.md },
  texts: { flex: 1, minWidth: 0 },
  name: { ...font(type.headline), color: c.text },
  detail: { ...font(type.footnote), color: c.text2 },
}));
