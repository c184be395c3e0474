import type { SessionInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import { View } from 'react-native';
import { Checkmark, Group } from '@/ui/settingsRows';
import { DeviceRow } from './deviceRow';

type DeviceListProps = {
  sessions: readonly SessionInfoDto[];
  selectedId?: string | null;
  onSelect: (sessionId: string) => void;
};

/** The players to choose from. */
export function DeviceList({ sessions, selectedId, onSelect }: DeviceListProps) {
  return (
    <Group title="Devices">
      <View accessibilityRole="radiogroup" accessibilityLabel="Devices">
        {sessions.map((session, at) => {
          const chosen = session.Id === selectedId;
          return (
            <DeviceRow
              key={session.Id}
              session={session}
              lit={chosen}
              mark={chosen && <Checkmark />}
              last={at === sessions.length - 1}
              accessibilityRole="radio"
              checked={chosen}
              onPress={() => session.Id && onSelect(session.Id)}
            />
          );
        })}
      </View>
    </Group>
  );
}
