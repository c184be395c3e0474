import { nearby } from '@/together/controllers';
import { SHOWN_REQUESTS } from '@/together/joinGate';
import { sessionHeadline } from '@/together/labels';
import type { JoinRequest } from '@/together/records';
import type { TogetherState } from '@/together/store';
import type { Row, Section } from './content';
import type { Facts } from './facts';
import { memberRow } from './members';

// Who is in a room nearby, and who wants to come in.

const IN_SYNC_MS = 150;

export function requestsSection({ st }: Facts): Section[] {
  const { role, requests, item } = st;
  if (role !== 'host' || !requests.length) return [];
  const more = requests.length - SHOWN_REQUESTS;
  const row = ({ inviteId, name, have, code, ble }: JoinRequest): Row => ({
    key: inviteId,
    icon: 'person.fill',
    person: name,
    title: name,
    detail: [
      have ? 'Has it downloaded' : item?.path ? 'Streams it from you' : 'Streams it from the server',
      code && 'Has your code',
      ble && 'Over Bluetooth',
    ]
      .filter(Boolean)
      .join(' · '),
    answers: [
      { title: 'Decline', onPress: () => void nearby().respond(inviteId, false) },
      { title: 'Accept', onPress: () => void nearby().respond(inviteId, true) },
    ],
  });
  return [
    {
      key: 'requests',
      title: 'Wants to join',
      footer: more > 0 ? 'Requests with no answer close after a minute.' : null,
      rows: [
        ...requests.slice(0, SHOWN_REQUESTS).map(row),
        ...(more > 0 ? [{ key: 'more', icon: 'person.2.fill', title: `+${more} more` } as const] : []),
      ],
    },
  ];
}

function syncLine({ role, sync }: TogetherState): string | null {
  if (role !== 'guest' || !sync) return null;
  if (sync.drift === null) return 'Syncing…';
  return Math.abs(sync.drift) < IN_SYNC_MS
    ? `In sync (${Math.round(Math.abs(sync.drift))} ms)`
    : `Catching up (${Math.round(sync.drift)} ms)`;
}

const SOURCES = {
  local: 'Plays your download',
  server: 'Streams from your server',
  stream: 'Streams from the host',
};

export function peopleSection(facts: Facts): Section {
  const { st } = facts;
  const { phase, members, waiting, source, item } = st;
  const hosts = st.role === 'host';
  const hostName = st.hostName || (phase.name === 'reconnecting' && phase.hostName) || 'Host';
  const host: Row = {
    key: 'host',
    icon: 'person.crop.circle',
    title: hosts ? 'You' : hostName,
    detail: 'Host',
  };
  const self: Row = {
    key: 'self',
    icon: 'person.fill',
    title: 'You',
    detail: !item ? 'Waiting' : source ? SOURCES[source] : 'Not playing',
  };
  return {
    key: 'people',
    title: sessionHeadline(st, null) ?? 'People',
    footer: [waiting && 'Waiting while someone loads.', syncLine(st)].filter(Boolean).join(' ') || null,
    rows: [
      ...(phase.name === 'reconnecting' ? [wayBack(phase)] : []),
      hosts ? host : { ...host, person: hostName },
      ...(hosts ? [] : [self]),
      ...members.map((member) => memberRow(facts, member)),
      ...(hosts && !members.length
        ? [{ key: 'none', icon: 'spinner', title: 'Waiting for people nearby to join…' } as const]
        : []),
    ],
  };
}

const wayBack = ({ hostName, waitingForHost }: { hostName: string; waitingForHost: boolean }): Row => ({
  key: 'back',
  icon: 'spinner',
  title: waitingForHost
    ? `${hostName} has the file. Waiting for them to come back…`
    : `Reconnecting to ${hostName}…`,
});
