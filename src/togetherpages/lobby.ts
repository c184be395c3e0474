import { nearby } from '@/together/controllers';
import { groupStateLabel } from '@/together/serverGroups';
import { joinTransport, mergeSessions, type TogetherSessionRow } from '@/together/sessions';
import { closeTogetherSheet, type TogetherState } from '@/together/store';
import { syncPlaySupported } from '@/together/support';
import type { Row, Section, SheetButton } from './content';
import type { Facts } from './facts';
import { joinGroup } from './joinGroup';
import { codeSections, rejoinSections } from './nearbySections';
import { type SessionTarget, targetFor } from './start';
import { askWho } from './who';

/** Without a session: what there is to join, and a way to start one. */
export const lobbySections = (facts: Facts): Section[] => [
  ...rejoinSections(facts),
  sessionsToJoin(facts),
  ...startOfOwn(facts),
  ...codeSections(facts),
];

const offersServer = ({ server, offline }: Facts) => server !== null && syncPlaySupported && !offline;

function sessionsToJoin(facts: Facts): Section {
  const { st, server, env } = facts;
  const onServer = offersServer(facts);
  const failure = onServer ? st.syncplay.error : null;
  const sessions = mergeSessions(
    env.nearbyOn ? st.hosts : [],
    onServer && !failure ? st.syncplay.groups : [],
    { serverId: server?.id, serverName: server?.name },
    groupStateLabel,
  );
  const footer = onServer
    ? `Anyone with an account on ${server?.name || 'your server'} can join its sessions there.`
    : env.nearbyOn
      ? null
      : 'Sign in to a server to see its sessions.';
  return {
    key: 'join',
    title: 'Sessions you can join',
    footer,
    rows: [
      ...(st.notice ? [noticeRow(st.notice)] : []),
      ...(failure ? [{ ...warning('failure', failure), detail: `On ${server?.name || 'your server'}` }] : []),
      ...sessions.map((session) => sessionRow(session, st)),
      ...(sessions.length || (failure && !env.nearbyOn) ? [] : [noSessions(facts, onServer)]),
    ],
  };
}

const warning = (key: string, title: string): Row => ({
  key,
  icon: 'exclamationmark.triangle',
  title,
  warns: true,
});

const noticeRow = (text: string): Row =>
  text.endsWith('…') ? { key: 'notice', icon: 'spinner', title: text } : warning('notice', text);

function noSessions({ st, env }: Facts, onServer: boolean): Row {
  const isLooking = env.nearbyOn || (onServer && st.syncplay.loading);
  return {
    key: 'none',
    icon: isLooking ? 'spinner' : 'person.2',
    title: env.nearbyOn ? 'No sessions nearby yet' : 'No sessions yet',
  };
}

function sessionRow(session: TogetherSessionRow, { syncplay }: TogetherState): Row {
  const { key, kind, peerId, groupId, hostName, title, tag, ble } = session;
  const group = peerId ? null : syncplay.groups.find(({ id }) => id === groupId);
  return {
    key,
    icon: kind === 'audio' ? 'music.note' : peerId ? 'antenna.radiowaves.left.and.right' : 'person.2.fill',
    person: group?.participants[0],
    title: hostName,
    detail: [title, tag, ble && 'Needs a quick Wi-Fi link'].filter(Boolean).join(' · '),
    button: { title: 'Join', onPress: () => joinSession(session) },
  };
}

function joinSession(session: TogetherSessionRow): void {
  if (joinTransport(session) === 'nearby') void nearby().join(session.peerId ?? '');
  else if (session.groupId) {
    closeTogetherSheet();
    void joinGroup(session.groupId);
  }
}

function startOfOwn(facts: Facts): Section[] {
  const { st, item, playing, server } = facts;
  if (st.sheet.where === 'join' && !server) return [];
  const target = targetFor(item, st.sheet.where);
  const open = (chosen: SessionTarget | null) => () => facts.go(askWho(facts, chosen));
  const own: SheetButton = {
    look: 'primary',
    title: target ? titleFor(target) : 'Start a session',
    icon: target ? 'play.fill' : 'person.2.fill',
    onPress: open(target),
  };
  const empty: SheetButton = { look: 'text', title: 'Start an empty session', onPress: open(null) };
  return [
    {
      key: 'start',
      title: 'Start a session',
      footer: target ? null : 'Then pick something to play anywhere in the app. It plays for everyone.',
      picture: target && (target.item ?? playing),
      buttons: target ? [own, empty] : [own],
    },
  ];
}

const titleFor = ({ item }: SessionTarget) =>
  item ? `Start a session with “${item.Name || 'this'}”` : 'Start a session with this music';
