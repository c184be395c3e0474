import { shortName } from '@/together/people';
import { closeTogetherSheet } from '@/together/store';
import type { Section } from './content';
import type { Facts } from './facts';

/** What a session plays, and who picks what comes next. */
export function nowSection({ st, server }: Facts): Section {
  const { item, kind, role, onlyHostControls } = st;
  const host = shortName(st.hostName);
  const leads = role === 'host' || st.syncplay.group !== null;
  const mayPick = leads || (server !== null && !onlyHostControls);
  const none = leads ? 'Nothing yet' : `Waiting for ${host} to pick something`;
  const details = item
    ? [
        'Play something else anywhere in the app to switch for everyone.',
        'Play something in the app to switch for everyone.',
      ]
    : [
        'Pick something to play anywhere in the app. It plays for everyone.',
        'Or pick something yourself: it plays for everyone.',
      ];
  return {
    key: 'now',
    title: 'Playing',
    rows: [
      {
        key: 'now',
        icon: !item ? 'person.2.fill' : kind === 'audio' ? 'music.note' : 'film',
        title: item ? item.album || item.name : none,
        detail: leads ? details[0] : mayPick ? details[1] : `Only ${host} picks what plays.`,
      },
    ],
    buttons:
      !item && mayPick
        ? [{ look: 'tonal', title: 'Pick something', icon: 'magnifyingglass', onPress: closeTogetherSheet }]
        : [],
  };
}
