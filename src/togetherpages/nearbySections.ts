import { errorText } from '@/accounts/errors';
import { nearby } from '@/together/controllers';
import { closeTogetherSheet, setTogether, type TogetherState } from '@/together/store';
import { CodeInput } from './codeInput';
import type { Press, Row, Section } from './content';
import { controlsSection } from './controls';
import type { Facts } from './facts';
import { hostHelp, hotspotSection, settingsSection } from './hostSections';
import { speakerSections } from './members';
import { peopleSection, requestsSection } from './nearbyPeople';
import { nowSection } from './nowSection';

// What rooms nearby show in the sheet. All of it stays away while they aren't possible.

const stop = () => void nearby().stopAll();

/** A room from the moment that somebody asks to join it until it is left. */
export function roomSections(facts: Facts): Section[] {
  const { phase, role } = facts.st;
  if (phase.name === 'requesting' || phase.name === 'syncing') return [joining(facts.st)];
  if (phase.name === 'ended')
    return [
      {
        key: 'ended',
        title: 'Session ended',
        rows: [{ key: 'ended', icon: 'person.2.slash', title: phase.message }],
        buttons: [{ look: 'tonal', title: 'Done', onPress: stop }],
      },
    ];
  const hosts = role === 'host';
  return [
    ...requestsSection(facts),
    ...warnings(facts.st),
    nowSection(facts),
    peopleSection(facts),
    ...speakerSections(facts),
    ...(hosts ? [...hostHelp(facts), settingsSection(facts)] : [controlsSection(facts)]),
    {
      key: 'leave',
      buttons: [
        {
          look: 'tonal',
          title: hosts ? 'End session' : 'Leave session',
          icon: 'person.2.slash',
          onPress() {
            closeTogetherSheet();
            stop();
          },
        },
      ],
    },
  ];
}

function joining({ phase, rendezvous }: TogetherState): Section {
  const { hostName = 'the host', hostPeerId = '' } = 'hostPeerId' in phase ? phase : {};
  const title =
    phase.name === 'syncing'
      ? `Connecting to ${hostName}…`
      : hostPeerId.startsWith('ble:')
        ? `Making a Wi-Fi link with ${hostName}…`
        : `Waiting for ${hostName} to let you in…`;
  return {
    key: 'joining',
    title: 'Joining',
    rows: [{ key: 'joining', icon: 'spinner', title }, ...rendezvousRow(rendezvous)],
    buttons: [{ look: 'tonal', title: 'Cancel', onPress: stop }],
  };
}

const rendezvousRow = (status: TogetherState['rendezvous']): Row[] =>
  status
    ? [
        {
          key: 'rendezvous',
          icon: status.failed ? 'exclamationmark.triangle' : 'spinner',
          title: status.text,
          warns: status.failed,
        },
      ]
    : [];

function warnings({ role, rendezvous, streamWarning }: TogetherState): Section[] {
  if (role !== 'host') return [];
  const rows = rendezvousRow(rendezvous);
  if (streamWarning) {
    const warns = streamWarning.tone === 'warning';
    const icon = warns ? 'exclamationmark.triangle' : 'info.circle';
    rows.push({ key: 'stream', icon, title: streamWarning.text, warns });
  }
  return rows.length ? [{ key: 'warnings', rows }] : [];
}

/** Above the sessions that can be joined: the way back into the last one. */
export function rejoinSections({ st, env }: Facts): Section[] {
  const { rejoin } = st;
  if (!env.nearbyOn || !rejoin) return [];
  const { role, title, hostName, kind } = rejoin;
  const hosted = role === 'host';
  const verb = hosted ? 'Resume' : 'Rejoin';
  return [
    {
      key: 'rejoin',
      rows: [
        {
          key: 'rejoin',
          icon: kind === 'audio' ? 'music.note' : 'arrow.clockwise',
          title: title ? `${verb} “${title}”` : `${verb} the last session`,
          detail: hosted
            ? 'You hosted this session a moment ago'
            : `${hostName} · you were in this session a moment ago`,
          answers: [
            { title: 'Not now', onPress: () => void nearby().dismissRejoin() },
            { title: verb, onPress: () => void nearby().rejoin() },
          ],
        },
      ],
    },
  ];
}

/** Below them: joining by a code, and help for whoever finds nothing. */
export const codeSections = (facts: Facts): Section[] =>
  facts.env.nearbyOn
    ? [
        {
          key: 'code',
          title: 'Join with a code',
          footer: 'Type the code that the host’s screen shows, or scan its QR code with the Camera app.',
          draw: CodeInput,
        },
        ...helpSections(facts),
        ...(facts.st.hotspot ? [hotspotSection(facts.st)] : []),
      ]
    : [];

const makeHotspot = () =>
  void nearby()
    .makeHotspot()
    .catch((failure: unknown) => setTogether({ notice: errorText(failure) }));

function helpSections({ st, env, unfolded, unfold }: Facts): Section[] {
  const { localNetwork, ble, hosts, hotspot } = st;
  const isDenied = localNetwork === 'denied';
  if (!isDenied && (hosts.length || !env.needsHelp)) return [];
  const type = env.network?.type;
  const settings: Press = { title: 'Open Settings', onPress: () => void nearby().openSettings() };
  const rows: (Row | false)[] = [
    isDenied && {
      key: 'local-network-denied',
      icon: 'wifi.exclamationmark',
      title: 'Allow local network access',
      detail: 'Quorvane cannot find devices on this network. Turn on Local Network for Quorvane in Settings.',
      answers: [settings],
    },
    ble === 'off' && {
      key: 'bluetooth-off',
      icon: 'dot.radiowaves.left.and.right',
      title: 'Turn on Bluetooth',
      detail: 'Bluetooth finds nearby devices with no shared Wi-Fi. Turn it on in Settings.',
      answers: [settings],
    },
    ble === 'unauthorized' && {
      key: 'bluetooth-denied',
      icon: 'dot.radiowaves.left.and.right',
      title: 'Allow Bluetooth',
      detail:
        'Bluetooth finds nearby devices with no shared Wi-Fi. Quorvane needs your permission to use it.',
      answers: [{ title: 'Allow Bluetooth', onPress: () => void nearby().allowBluetooth() }],
    },
    {
      key: 'same-wifi',
      icon: 'wifi',
      title: 'Use the same Wi-Fi',
      detail: 'Connect this device and the host to the same Wi-Fi network.',
    },
    type !== 'wifi' &&
      type !== 'ethernet' && {
        key: 'android-hotspot',
        icon: 'personalhotspot',
        title: 'Make a hotspot',
        detail:
          'With no Wi-Fi, this phone can make a Wi-Fi network. The host joins it, then you can join the session.',
        answers: hotspot ? [] : [{ title: 'Make a hotspot', onPress: makeHotspot }],
      },
    type === 'wifi' && {
      key: 'isolated-wifi',
      icon: 'exclamationmark.triangle',
      title: 'Some Wi-Fi blocks devices',
      detail:
        'Some Wi-Fi networks, for example in hotels and on planes, do not let devices see each other. Use the code from the host.',
    },
    {
      key: 'scan-code',
      icon: 'qrcode',
      title: 'Scan the host’s code',
      detail:
        unfolded === 'scan-code'
          ? 'Open the Camera app and point it at the host’s code. Quorvane opens and asks to join.'
          : 'On the host, open the session and show the code. Scan it with this device.',
      answers: [
        {
          title: 'Scan code',
          onPress: () => unfold(unfolded === 'scan-code' ? null : 'scan-code'),
        },
      ],
    },
  ];
  return [
    {
      key: 'help',
      title: isDenied ? 'Quorvane cannot look for sessions' : 'Not finding the session?',
      rows: rows.filter((row) => row !== false),
    },
  ];
}
