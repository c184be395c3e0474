import { useSessionStore } from '@/accounts/session';
import { usePlayerStore } from '@/playback/store';
import { features, isTV } from '@/theme/flags';
import { openTogetherSheet } from '@/together/store';
import { nearbySupported, syncPlaySupported } from '@/together/support';
import type { IconName } from '@/ui/icon';
import { hasTrackChoice } from '@/video/embeddedTracks';
import { videoSession } from '@/video/session';
import { openSheet } from './screenState';

export type PlayerOption = {
  icon: IconName;
  /** Spoken. */
  label: string;
  /** Written beside the icon where there is room; the label by default. */
  short?: string;
  onPress: () => void;
};

/** What the player offers beside its transport buttons, in the order of the buttons. */
export function usePlayerOptions(): PlayerOption[] {
  const isSignedIn = useSessionStore(({ session }) => session !== null);
  const hasPicture = usePlayerStore(({ now }) => now?.kind !== 'audio');
  const isForGroups = usePlayerStore(({ now }) => !now?.live && !now?.external);
  const offersTracks = usePlayerStore(({ now, embedded }) => !now?.live || hasTrackChoice(embedded));
  const isChannel = usePlayerStore(({ now }) => !!now?.live);
  const hasChannels = usePlayerStore(({ now }) => (now?.live?.channels.length ?? 0) > 1);
  const hasNothing = usePlayerStore(({ now, status }) => !now && status === 'error');
  if (hasNothing) return [];
  const watchesTogether = features.watchTogether && (nearbySupported || (syncPlaySupported && isSignedIn));
  const options: (PlayerOption | false)[] = [
    !isTV &&
      videoSession().pipSupported && {
        icon: 'pip.enter',
        label: 'Picture in Picture',
        onPress: () => videoSession().startPip(),
      },
    hasChannels && { icon: 'list.bullet', label: 'Channels', onPress: () => openSheet('channels') },
    watchesTogether &&
      isForGroups && {
        icon: 'person.2',
        label: 'Watch together',
        onPress: () => openTogetherSheet('player'),
      },
    offersTracks && {
      icon: 'captions.bubble',
      label: 'Audio and subtitles',
      short: 'Audio & subtitles',
      onPress: () => openSheet('tracks'),
    },
    hasPicture && { icon: 'aspectratio', label: 'Screen size', onPress: () => openSheet('screen') },
    !isChannel && {
      icon: 'gearshape',
      label: 'Quality and speed',
      short: 'Quality',
      onPress: () => openSheet('settings'),
    },
  ];
  return options.filter((option) => option !== false);
}
