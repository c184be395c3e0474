import { expect, test } from 'vitest';
import type { RendezvousInfo } from '@/together/rendezvousWire';
import { togetherState } from '@/together/store';
import { realTimers } from '@/together/timers';
import type { Common } from './common';
import { Looking } from './looking';

test('who scans the code while a link by Bluetooth comes about joins by the code', () => {
  let giveUp = () => {};
  const common = {
    native: { startBrowsing() {} },
    link: { join: () => 'link', drop() {} },
    air: {
      meetHost: (_peer: string, _member: string, { failed }: { failed(): void }) => {
        giveUp = failed;
      },
      handle: () => giveUp(),
    },
    time: { now: () => 0, timers: realTimers },
    memberId: 'me',
  } as unknown as Common;
  const invited: string[] = [];
  const looking = new Looking(common, ({ hostPeer }) => invited.push(hostPeer));
  looking.heard('ana', { session: '12345678', host: 'Ana', title: '', kind: 'video' } as RendezvousInfo);
  looking.join('ana');
  expect(togetherState().phase).toMatchObject({ name: 'requesting', hostPeerId: 'ble:ana' });
  looking.joinByCode({ addr: '10.0.0.1', port: 1000, keyPrefix: '12345678' });
  looking.peerUp('link');
  expect([invited, togetherState().phase]).toEqual([['link'], expect.objectContaining({ name: 'syncing' })]);
});
