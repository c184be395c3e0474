import { nearby } from '@/together/controllers';
import { wifiQr } from '@/together/joinCode';
import type { TogetherState } from '@/together/store';
import type { IconName } from '@/ui/icon';
import type { Row, Section } from './content';
import { controlRows } from './controls';
import type { Facts } from './facts';
import { MakeHotspot } from './makeHotspot';

// What only the host of a room sees: who can find it, how others come in, and what they may do.

const LINES: [RegExp, IconName][] = [
  [/^Only people with your code/, 'qrcode'],
  [/^No Wi-Fi/, 'exclamationmark.triangle'],
  [/Bluetooth/, 'dot.radiowaves.left.and.right'],
];

export const hostHelp = ({ st }: Facts): Section[] => [
  ...(st.visibleTo.length
    ? [
        {
          key: 'visible',
          title: 'Visible to',
          rows: st.visibleTo.map(
            (line): Row => ({
              key: line,
              icon: LINES.find(([pattern]) => pattern.test(line))?.[1] ?? 'wifi',
              title: line,
              warns: line.startsWith('No Wi-Fi'),
            }),
          ),
        },
      ]
    : []),
  hotspotSection(st),
  ...(st.joinCode
    ? [
        {
          key: 'code',
          title: 'Join with a code',
          footer:
            'Scan with the Camera app on the other device, or type the code. Use it when the Wi-Fi does not let devices see each other (common in hotels and on planes). You still accept each person.',
          code: {
            value: st.joinCode.link,
            label: 'The session code. Scan it on the other device.',
            lines: [{ text: st.joinCode.short, spoken: `Code: ${[...st.joinCode.short].join(' ')}` }],
          },
        },
      ]
    : []),
];

/** The network that this phone makes, or a way to make one. */
export function hotspotSection({ hotspot, role, kind, sheet }: TogetherState): Section {
  if (!hotspot) return { key: 'hotspot', title: 'No Wi-Fi?', draw: MakeHotspot };
  const { ssid, password } = hotspot;
  const page = kind === 'audio' || sheet.where === 'music' ? 'Listen together' : 'Watch together';
  return {
    key: 'hotspot',
    title: 'Hotspot',
    footer:
      role === 'host'
        ? `1. Scan this on the other device to join the Wi-Fi. 2. Then scan the session code or open ${page}.`
        : `Join this Wi-Fi on the other device, then open ${page} there.`,
    code: {
      value: wifiQr(ssid, password),
      label: 'The Wi-Fi code. Scan it on the other device to join the Wi-Fi.',
      lines: [{ name: 'Wi-Fi', text: ssid }, ...(password ? [{ name: 'Password', text: password }] : [])],
    },
    buttons: [
      {
        look: 'tonal',
        title: 'Stop the hotspot',
        icon: 'xmark',
        onPress: () => void nearby().stopHotspot(),
      },
    ],
  };
}

export function settingsSection(facts: Facts): Section {
  const { locked, findable, notice } = facts.st;
  const isHidden = findable === 'code';
  return {
    key: 'settings',
    title: 'Session settings',
    footer: notice,
    rows: [
      ...controlRows(facts),
      {
        key: 'locked',
        icon: 'person.2.slash',
        title: 'Don’t allow new people',
        detail: locked
          ? 'New requests are refused at once.'
          : 'People can ask to join. You accept each person.',
        toggle: { isOn: locked, set: (on) => void nearby().setLocked(on) },
      },
      {
        key: 'anyone',
        icon: 'person.2.fill',
        title: 'Anyone nearby can find it',
        choice: {
          isChosen: !isHidden,
          isOff: isHidden,
          choose: () => void nearby().setFindable('anyone'),
        },
      },
      {
        key: 'code',
        icon: 'qrcode',
        title: 'Only with my code',
        detail: isHidden
          ? 'Not shown nearby. To show it again, start a new session.'
          : 'Hides the session. People join with the code above.',
        choice: { isChosen: isHidden, choose: () => void nearby().setFindable('code') },
      },
    ],
  };
}
