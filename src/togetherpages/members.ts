import { nearby } from '@/together/controllers';
import { mutedHere, speakerLabel } from '@/together/speaker';
import type { Member } from '@/together/wire';
import type { Row, Section } from './content';
import type { Facts } from './facts';

// The people of a room nearby, and whose device is heard.

function sourceOf({ noMedia, local, server }: Member, isHost: boolean): string {
  if (noMedia) return 'Not playing this';
  if (local) return 'Own download';
  if (server) return 'Streams from the server';
  return isHost ? 'Streams from you' : 'Streams from the host';
}

/** The host can send a member away. */
export function memberRow({ st, unfolded, unfold }: Facts, member: Member): Row {
  const { id, name, away, buffering } = member;
  const isHost = st.role === 'host';
  const source = sourceOf(member, isHost);
  const row: Row = {
    key: id,
    icon: 'person.fill',
    person: name,
    title: name,
    detail: away ? 'Reconnecting…' : buffering ? `${source} · Loading` : source,
  };
  if (!isHost) return row;
  const isAsked = unfolded === id;
  return {
    ...row,
    button: {
      title: isAsked ? 'Cancel' : 'Remove',
      isQuiet: true,
      onPress: () => unfold(isAsked ? null : id),
    },
    answers: isAsked
      ? [
          { title: 'Remove', onPress: () => void nearby().removeMember(id) },
          { title: 'Remove and block this device', onPress: () => void nearby().removeMember(id, true) },
        ]
      : undefined,
  };
}

export function speakerSections({ st }: Facts): Section[] {
  const { kind, item, speaker, members, role } = st;
  if (kind !== 'audio' || !speaker || !item) return [];
  const section = { key: 'speaker', title: 'Sound plays on' };
  if (role !== 'host') {
    const isMuted = mutedHere(speaker.target, speaker.selfId);
    const row: Row = {
      key: 'here',
      icon: 'music.note',
      title: speakerLabel(speaker, st),
      detail: isMuted
        ? 'This device plays in sync with no sound. Its controls still work.'
        : 'This device plays the sound.',
      mark: isMuted ? 'speaker.slash.fill' : 'speaker.wave.2.fill',
    };
    return [{ ...section, rows: [row] }];
  }
  const choice = (id: string | null, title: string, isAway = false): Row => ({
    key: id ?? 'every',
    icon: id === null ? 'speaker.wave.2.fill' : 'music.note',
    title,
    detail: isAway ? 'Reconnecting…' : null,
    choice: { isChosen: speaker.target === id, isOff: isAway, choose: () => void nearby().setSpeaker(id) },
  });
  return [
    {
      ...section,
      footer: 'The others keep playing in sync with no sound. Their controls still work.',
      rows: [
        choice(null, 'Every device'),
        choice(speaker.selfId, 'This device'),
        ...members.map(({ id, name, away }) => choice(id, name, away)),
      ],
    },
  ];
}
