import type { SessionInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useState } from 'react';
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
  const shown = useSteadyOrder(sessions);
  return (
    <Group title="Devices">
      <View accessibilityRole="radiogroup" accessibilityLabel="Devices">
        {shown.map((session, at) => {
          const chosen = session.Id === selectedId;
          return (
            <DeviceRow
              key={session.Id}
              session={session}
              lit={chosen}
              mark={chosen && <Checkmark />}
              last={at === shown.length - 1}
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

/** Of two that play the server names another one first every second, but a row must stay where the finger goes. */
function useSteadyOrder(sessions: readonly SessionInfoDto[]): readonly SessionInfoDto[] {
  const [order, setOrder] = useState(() => sessions.map(({ Id }) => Id));
  const placeOf = ({ Id }: SessionInfoDto) => (order.includes(Id) ? order.indexOf(Id) : order.length);
  const shown = [...sessions].sort((a, b) => placeOf(a) - placeOf(b));
  const ids = shown.map(({ Id }) => Id);
  if (ids.join() !== order.join()) setOrder(ids);
  return shown;
}
