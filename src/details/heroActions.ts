import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useState } from 'react';
import { useApi } from '@/accounts/session';
import { useIsFavourite } from '@/actions/favourites';
import { useItemActions } from '@/actions/itemActions';
import { openItemMenu } from '@/actions/itemMenu';
import { useCollectionCounts, useDownloadStatus } from '@/downloads/hooks';
import { player } from '@/playback/player';
import type { ItemAction } from '@/registry/itemActions';
import { useTheme } from '@/theme/theme';
import { isTvModern } from '@/theme/tvLook';
import { useTogetherEntry } from '@/together/entry';
import { downloadButtonView } from './downloadButton';
import type { HeroAction } from './heroLayout';

type Toggle = 'played' | 'favorite';

/** Switches show their new state at once; while one is under way, further presses of it do nothing. */
function useToggles(run: (action: ItemAction) => Promise<void>) {
  const [pending, setPending] = useState<Partial<Record<Toggle, boolean>>>({});
  return (key: Toggle, isOn: boolean, action: ItemAction) => {
    const active = pending[key] ?? isOn;
    const onPress = () => {
      if (pending[key] !== undefined) return;
      setPending((all) => ({ ...all, [key]: !active }));
      void run(action).finally(() => setPending((all) => ({ ...all, [key]: undefined })));
    };
    return { active, onPress };
  };
}

/** The buttons under the title, in their order. */
export function useHeroActions(
  item: BaseItemDto,
  canStartOver: boolean,
  extraActions: readonly HeroAction[] = [],
): HeroAction[] {
  const { c } = useTheme();
  const { userId } = useApi();
  const { actions, run } = useItemActions(item, item.Id);
  const toggle = useToggles(run);
  const isFavourite = useIsFavourite(userId, item);
  const isPlayed = !!item.UserData?.Played;
  const status = useDownloadStatus(item.Id, item.PartCount);
  const counts = useCollectionCounts(item.Id);
  const together = useTogetherEntry(item);

  const action = (...names: string[]) =>
    actions.find(({ id }) => names.some((name) => id === `builtin.${name}`));
  const download = action('download', 'downloading', 'removeDownload');
  const addToPlaylist = item.Type !== 'Playlist' && action('addToPlaylist');
  const played = action('played', 'unplayed');
  const favourite = action('favorite', 'unfavorite');
  const buttons: HeroAction[] = [];

  if (canStartOver)
    buttons.push({
      key: 'startOver',
      icon: 'arrow.counterclockwise',
      label: 'Start over',
      onPress: () => player.play({ item, startPositionTicks: 0 }),
    });
  if (download) {
    const { tint, ...view } = downloadButtonView(status, counts);
    buttons.push({
      ...view,
      key: 'download',
      tint: tint ? c[tint] : undefined,
      download: status.state,
      onPress: () => void run(download),
    });
  }
  if (together)
    buttons.push({
      key: 'together',
      icon: 'person.2',
      label: 'Together',
      a11y: together.label,
      onPress: together.open,
    });
  if (addToPlaylist)
    buttons.push({
      key: 'playlist',
      icon: 'text.badge.plus',
      label: 'Playlist',
      a11y: 'Add to playlist',
      spare: true,
      onPress: () => void run(addToPlaylist),
    });
  if (played)
    buttons.push({
      icon: 'checkmark',
      label: 'Played',
      spare: true,
      ...toggle('played', isPlayed, played),
    });
  if (favourite) {
    const state = toggle('favorite', isFavourite, favourite);
    buttons.push({
      icon: state.active ? 'heart.fill' : 'heart',
      label: 'Favourite',
      spare: true,
      ...state,
    });
  }
  for (const extra of extraActions) buttons.push(isTvModern ? extra : { ...extra, spare: false });
  buttons.push({ key: 'more', icon: 'ellipsis', label: 'More', onPress: () => openItemMenu(item) });
  return buttons;
}
