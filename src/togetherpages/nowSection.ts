import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { isAudioItem } from '@/api/itemTypes';
import { player } from '@/playback/player';
import { shortName } from '@/together/people';
import { closeTogetherSheet, type TogetherState } from '@/together/store';
import type { SharedItem } from '@/together/wire';
import type { Press, Section } from './content';
import type { Facts } from './facts';

/** What a session plays, and who picks what comes next. */
export function nowSection({ st, server, playing }: Facts): Section {
  const { item, kind, role, onlyHostControls } = st;
  const isHere = !!playing && (kind === 'audio' ? isAudioItem(playing) : playing.Id === item?.id);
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
        art: isHere ? playing : null,
        title: item ? item.album || item.name : none,
        detail: leads ? details[0] : mayPick ? details[1] : `Only ${host} picks what plays.`,
        button: item && !isHere ? comeBack(item, kind) : undefined,
      },
    ],
    buttons:
      !item && mayPick
        ? [{ look: 'tonal', title: 'Pick something', icon: 'magnifyingglass', onPress: closeTogetherSheet }]
        : [],
  };
}

/** For who closed the player while the others go on. */
const comeBack = ({ id, name, type }: SharedItem, kind: TogetherState['kind']): Press => ({
  title: kind === 'audio' ? 'Listen' : 'Watch',
  onPress() {
    closeTogetherSheet();
    player.play({ item: { Id: id, Name: name, Type: type as BaseItemDto['Type'] } });
  },
});
