import { useEffect } from 'react';
import { useTheme } from '@/theme/theme';
import { iconSize } from '@/theme/tokens';
import { nearby } from '@/together/controllers';
import type { FoundHost } from '@/together/records';
import { openTogetherSheet, type TogetherState, useTogetherStore } from '@/together/store';
import { Icon } from '@/ui/icon';
import { useLooksOut } from './homeInFront';
import { Invitation, Invitations } from './invitation';

const NONE: readonly FoundHost[] = [];
const isBrowsing = ({ mode, phase }: TogetherState) => mode === 'nearby' && phase.name === 'browsing';

/** On Home: what devices on the same network play for others. */
export function NearbyHomeCard() {
  const { c } = useTheme();
  const hosts = useTogetherStore((state) => (isBrowsing(state) ? state.hosts : NONE));
  const looks = useLooksOut();
  useEffect(() => {
    if (!looks) return;
    // Also where a search still goes on: it may be the sheet's, which ends with it.
    void nearby().browse({ ble: false });
    // A request to join goes on without it.
    return () => void nearby().stopBrowsing();
  }, [looks]);
  return (
    <Invitations title="Nearby">
      {hosts.map((host) => (
        <Invitation
          key={host.peerId}
          picture={
            <Icon
              name={host.advert.kind === 'audio' ? 'music.note' : 'person.2.fill'}
              size={iconSize.md}
              color={c.text2}
            />
          }
          title={whatTheyDo(host)}
          join={() => {
            void nearby().join(host.peerId);
            openTogetherSheet('hub');
          }}
        />
      ))}
    </Invitations>
  );
}

function whatTheyDo({ advert: { hostName, itemId, itemName, kind } }: FoundHost): string {
  if (itemId === 'room' && !itemName) return `${hostName} · picking something to play`;
  return kind === 'audio'
    ? `${hostName} is listening to ${itemName || 'music'} nearby`
    : `${hostName} is watching ${itemName || 'a video'} nearby`;
}
