import { sameServerId } from '@/accounts/addresses';
import { finishedDownload } from '@/downloads/lookups';
import { syncPlay } from '@/together/controllers';
import { sessionHeadline } from '@/together/labels';
import { groupStateLabel, type SyncPlayGroup } from '@/together/serverGroups';
import { closeTogetherSheet } from '@/together/store';
import { canSyncPlay } from '@/together/support';
import type { Section, SheetButton } from './content';
import { controlsSection } from './controls';
import type { Facts } from './facts';
import { nowSection } from './nowSection';
import { startSession, targetFor } from './start';

/** A group of the server that this device is in. */
export const groupSections = (facts: Facts, group: SyncPlayGroup): Section[] => [
  nowSection(facts),
  peopleSection(facts, group),
  controlsSection(facts),
  playSection(facts, group),
  ...moveSections(facts),
  {
    key: 'leave',
    buttons: [
      {
        look: 'tonal',
        title: 'Leave session',
        icon: 'person.2.slash',
        onPress() {
          closeTogetherSheet();
          void syncPlay().leave();
        },
      },
    ],
  },
];

function peopleSection({ st, server }: Facts, { participants, state }: SyncPlayGroup): Section {
  const clock = st.sync ? ` Server clock: ${Math.round(st.sync.rtt)} ms round trip.` : '';
  const names = participants.length ? participants : ['You'];
  return {
    key: 'people',
    title: sessionHeadline(st, server?.name) ?? 'People',
    footer: `Anyone with an account on ${server?.name || 'this server'} can join. ${groupStateLabel(state)}.${clock}`,
    rows: names.map((name) => ({
      key: name,
      icon: 'person.fill',
      person: name,
      title: name,
      detail: 'Streams from the server',
    })),
  };
}

/** Whoever wants to choose the people goes on nearby, with what plays. */
function moveSections({ st, playing, server, env }: Facts): Section[] {
  const { where } = st.sheet;
  const target = targetFor(playing, where);
  const isAtHand =
    target?.kind === 'audio' ||
    finishedDownload(playing?.Id) !== null ||
    (server !== null && sameServerId(playing?.ServerId ?? server.id, server.id));
  if (!env.nearbyOn || !playing || !target || !isAtHand) return [];
  return [
    {
      key: 'move',
      title: 'Only people you choose',
      footer:
        'Leaves the server session and starts a nearby one that only people with your code can join. There you can turn on “Only I control”.',
      buttons: [
        {
          look: 'tonal',
          title: 'Move to a nearby session with a code',
          icon: 'qrcode',
          async onPress() {
            await syncPlay().leave();
            await startSession(target, 'nearby', 'code', where);
          },
        },
      ],
    },
  ];
}

function playSection({ st, item, playing }: Facts, { state }: SyncPlayGroup): Section {
  const step = { look: 'tonal', half: true, disabled: !st.item } as const;
  const steps: SheetButton[] = [
    { ...step, title: 'Previous', icon: 'backward.fill', onPress: () => void syncPlay().previous() },
    { ...step, title: 'Next', icon: 'forward.fill', onPress: () => void syncPlay().next() },
  ];
  const isOther = item?.Id !== playing?.Id;
  const offers = item && canSyncPlay(item) && (isOther || state === 'Idle');
  const play: SheetButton[] = offers
    ? [
        {
          look: 'primary',
          title: isOther ? `Play “${item.Name || 'this'}” for everyone` : 'Play this for everyone',
          icon: 'play.fill',
          onPress: () => void syncPlay().playInGroup(item),
        },
      ]
    : [];
  return { key: 'play', buttons: [...play, ...steps] };
}
