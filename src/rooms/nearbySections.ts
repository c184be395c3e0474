import { nearby } from '@/together/controllers';
import { CodeInput } from './codeInput';
import type { Section } from './content';
import type { Facts } from './facts';

// What rooms nearby add to the sheet. All of it stays away while they aren't possible.

/** A room, from the moment that somebody asks to join it until it is left. */
export const roomSections = (_facts: Facts): Section[] => [];

/** Above the sessions that can be joined: the way back into the last one. */
export function rejoinSections({ st: { rejoin }, env }: Facts): Section[] {
  if (!env.nearbyOn || !rejoin) return [];
  const { role, title, hostName, kind } = rejoin;
  const word = role === 'host' ? 'Resume' : 'Rejoin';
  return [
    {
      key: 'rejoin',
      rows: [
        {
          key: 'rejoin',
          icon: kind === 'audio' ? 'music.note' : 'arrow.clockwise',
          title: `${word} “${title}”`,
          detail:
            role === 'host'
              ? 'You hosted this session a moment ago'
              : `${hostName} · you were in this session a moment ago`,
          answers: [
            { title: 'Not now', onPress: () => void nearby().dismissRejoin() },
            { title: word, onPress: () => void nearby().rejoin() },
          ],
        },
      ],
    },
  ];
}

/** Below them: joining by a code. */
export const codeSections = ({ env }: Facts): Section[] =>
  env.nearbyOn
    ? [
        {
          key: 'code',
          title: 'Join with a code',
          footer: 'Type the code that the host’s screen shows, or scan its QR code with the Camera app.',
          draw: CodeInput,
        },
      ]
    : [];
