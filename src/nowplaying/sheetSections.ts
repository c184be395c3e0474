import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { youtubeLink } from '@/actions/rules';
import { shareLink } from '@/actions/share';
import { currentEntry } from '@/audio/queue';
import { audioSession } from '@/audio/session';
import { SLEEP_MINUTES, type SleepTimer, sleepAtEnd, sleepFor, sleepOff } from '@/audio/sleepTimer';
import { audioState } from '@/audio/store';
import { downloads } from '@/downloader/downloads';
import { canDownload } from '@/downloader/items';
import { savedName } from '@/downloads/links';
import { finishedDownload } from '@/downloads/lookups';
import type { Chapter } from '@/playback/chapters';
import type { PlayerSheetRow, PlayerSheetSection } from '@/player/playerSheet';
import { openAddToPlaylist } from '@/playlists/sheets';
import { features, isTV } from '@/theme/flags';
import { openTogetherSheet } from '@/together/store';
import { nearbySupported, syncPlaySupported } from '@/together/support';
import { formatTime } from '@/ui/format';
import type { Target } from './leaving';
import { artistOf } from './titles';

// What the sheets of the player offer.

const SPEEDS = [0.75, 1, 1.25, 1.5, 1.75, 2];

export const speedSection = (rate: number): PlayerSheetSection => ({
  title: 'Playback speed',
  rows: SPEEDS.map((speed) => ({
    key: `r${speed}`,
    label: speed === 1 ? 'Normal (1×)' : `${speed}×`,
    selected: Math.abs(speed - rate) < 0.01,
    onPress: () => audioSession().setRate(speed),
  })),
});

/** `chapter`: the one that is heard. */
export function sleepSection(
  timer: SleepTimer,
  chapters: Chapter[],
  chapter: Chapter | null,
): PlayerSheetSection {
  const set = (next: SleepTimer) => audioSession().setSleep(next);
  const following = chapter && chapters[chapters.indexOf(chapter) + 1];
  return {
    title: 'Pause playback',
    rows: [
      { key: 'off', label: 'Off', selected: timer.kind === 'off', onPress: () => set(sleepOff) },
      ...SLEEP_MINUTES.map((minutes) => ({
        key: `m${minutes}`,
        label: `In ${minutes} minutes`,
        selected: timer.kind === 'minutes' && timer.minutes === minutes,
        onPress: () => set(sleepFor(minutes, Date.now())),
      })),
      {
        key: 'end',
        label: `At the end of this ${chapter ? 'chapter' : 'track'}`,
        selected: timer.kind === 'end',
        onPress() {
          const entry = currentEntry(audioState().queue);
          if (entry) set(sleepAtEnd(entry.key, following?.start ?? null));
        },
      },
    ],
  };
}

export const chapterSection = (chapters: Chapter[], chapter: Chapter | null): PlayerSheetSection => ({
  title: 'Chapters',
  empty: 'No chapters',
  rows: chapters.map((one, at) => ({
    key: `c${at}`,
    label: one.name,
    detail: formatTime(one.start),
    selected: one === chapter,
    onPress: () => audioSession().seekTo(one.start),
  })),
});

type More = { hasAccount: boolean; goTo(target: Target): void };

/** What else can be done with the song. A TV leaves out what its queue and its remote don't need. */
export function moreSection(item: BaseItemDto, { hasAccount, goTo }: More): PlayerSheetSection {
  const artist = artistOf(item);
  const link = youtubeLink(item);
  const isSaved = finishedDownload(item.Id) !== null;
  const playsTogether = features.watchTogether && (nearbySupported || (syncPlaySupported && hasAccount));
  const rows: (PlayerSheetRow | false)[] = [
    hasAccount &&
      !!item.AlbumId && {
        key: 'album',
        label: 'Go to album',
        icon: 'square.stack',
        onPress: () => goTo({ Id: item.AlbumId ?? '', Name: item.Album, Type: 'MusicAlbum' }),
      },
    hasAccount &&
      !!artist && { key: 'artist', label: 'Go to artist', icon: 'person', onPress: () => goTo(artist) },
    hasAccount && {
      key: 'playlist',
      label: 'Add to playlist…',
      icon: 'text.badge.plus',
      onPress: () => openAddToPlaylist(item),
    },
    canDownload(item) &&
      !isSaved && {
        key: 'download',
        label: 'Download this song',
        icon: 'arrow.down.circle',
        onPress: () => void downloads.download(item),
      },
    playsTogether && {
      key: 'together',
      label: 'Listen together',
      icon: 'person.2',
      onPress: () => openTogetherSheet('music', item),
    },
    !!link &&
      !isTV && {
        key: 'youtube',
        label: 'Share YouTube link',
        icon: 'square.and.arrow.up',
        onPress: () => void shareLink(link, savedName(item.Name ?? '') || 'YouTube link'),
      },
    hasAccount && {
      key: 'mix',
      label: 'Instant mix from this song',
      icon: 'wand.and.stars',
      onPress: () => void audioSession().instantMix(item),
    },
    !isTV && {
      key: 'queue',
      label: 'Add to queue again',
      icon: 'text.append',
      onPress: () => void audioSession().addToQueue(item),
    },
    {
      key: 'stop',
      label: 'Stop playback',
      icon: 'stop.fill',
      destructive: true,
      onPress: () => void audioSession().stop(),
    },
  ];
  return { title: '', rows: rows.filter((row) => row !== false) };
}
