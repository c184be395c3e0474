import type { BaseItemDto, LyricDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useSessionStore } from '@/accounts/session';
import { getItem } from '@/api/browse';
import { getLyrics, mayHaveLyrics } from '@/api/songs';
import { ticksToSeconds } from '@/api/ticks';
import {
  findDownload,
  finishedDownload,
  isOtherServerDownload,
  localImageUri,
  readLocalText,
} from '@/downloads/lookups';
import { isOffline } from '@/net/reachability';
import { playContext } from '@/playback/context';
import { formatLine } from '@/playback/labels';
import { hasCodecInfo } from '@/playback/songStream';
import { pictureForOthers } from '@/ui/imageRules';
import type { LockScreenInfo } from './deck';
import { fromLyricDto } from './lyrics';
import { currentEntry } from './queue';
import { artistLine, type SlimItem, slimItem } from './slimItem';
import { audioState, setAudioState } from './store';

// What is shown of a song beside its name. It comes after the sound, and only while the song still plays.

const plays = ({ Id }: BaseItemDto) => currentEntry(audioState().queue)?.item.Id === Id;

const ARTWORK = { width: 600, height: 600 };
const LYRICS_FILE = 'lyrics.json';

function artworkOf(item: SlimItem): string | null {
  const { session } = useSessionStore.getState();
  const saved = !session || isOffline() ? localImageUri(finishedDownload(item.Id), 'primary') : null;
  const server = session && { baseUrl: session.serverUrl, serverId: session.serverId };
  return saved || pictureForOthers(item, 'square', ARTWORK, server);
}

export const lockScreenInfo = (item: SlimItem): LockScreenInfo => ({
  title: item.Name || 'Audio',
  artist: artistLine(item),
  album: item.Album ?? null,
  artwork: artworkOf(item),
  duration: ticksToSeconds(item.RunTimeTicks),
});

async function lyricsOf(item: SlimItem): Promise<LyricDto | null> {
  const download = finishedDownload(item.Id);
  const saved = download && (await readLocalText(download, LYRICS_FILE).catch(() => null));
  if (saved) return JSON.parse(saved);
  if (isOtherServerDownload(item.Id) || !mayHaveLyrics(item)) return null;
  return getLyrics(playContext().api, item.Id);
}

export async function loadLyrics(item: SlimItem): Promise<void> {
  const { lyrics: known } = audioState();
  const itemId = item.Id;
  if (known?.itemId === itemId && known.status !== 'loading') return;
  setAudioState({ lyrics: { itemId, status: 'loading' } });
  try {
    const lyrics = fromLyricDto(await lyricsOf(item));
    if (plays(item))
      setAudioState({ lyrics: lyrics ? { itemId, status: 'ready', lyrics } : { itemId, status: 'none' } });
  } catch {
    // Nobody knows. They are asked for again when the server is back, and may have come by then.
    if (plays(item) && audioState().lyrics?.status === 'loading') setAudioState({ lyrics: null });
  }
}

/** With what its file holds, which many lists don't tell, and none of the chapters of a book. */
export async function withFileFacts(item: SlimItem): Promise<SlimItem> {
  const isKnown = hasCodecInfo(item) && (item.Type !== 'AudioBook' || item.Chapters);
  if (isKnown || findDownload(item.Id) || isOffline()) return item;
  try {
    const { api, scope } = playContext();
    return slimItem(await getItem(api, scope.userId, item.Id));
  } catch {
    return item;
  }
}

export function showFormat(item: SlimItem): void {
  if (plays(item)) setAudioState({ format: formatLine(item) });
}
