import { beforeEach, expect, test } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import type { ExternalPlayRequest, LivePlayRequest } from '@/iptv/playRequests';
import {
  type EmbeddedTrack,
  type EmbeddedTracks,
  type NowPlaying,
  playerState,
  setPlayerState,
} from '@/playback/store';
import type { NativeEngine } from './engine';
import { StreamTracks } from './streamTracks';
import { EMPTY_TRACK_PREFS, saveTrackPrefs } from './trackPreferences';

const track = (id: string, language: string): EmbeddedTrack => ({
  id,
  language,
  title: null,
  codec: null,
  isDefault: false,
  isForced: false,
});
const offered = {
  audio: [track('a-en', 'en'), track('a-de', 'de')],
  subtitles: [track('s-en', 'en')],
  audioId: 'a-en',
  subtitleId: null,
};

// A player that does what it is told, and then tells so.
const chosen: (string | null)[] = [];
const choose = (list: 'audioId' | 'subtitleId') => (id: string | null) => {
  chosen.push(id);
  playing = { ...playing, [list]: id };
};
let playing: EmbeddedTracks = offered;
const tracks = new StreamTracks({
  embedded: { selectAudio: choose('audioId'), selectSubtitle: choose('subtitleId') },
} as unknown as NativeEngine);

const resolve = () => Promise.reject(new Error('not asked'));
const episode = (id: string): Partial<NowPlaying> => {
  const items: ExternalPlayRequest['items'] = [{ id, kind: 'episode', title: id, poster: null, seriesId: 'series' }];
  const source = { providerId: 'p', label: 'IPTV', resolve };
  return { external: { items, index: 0, source, live: false } };
};
const channel = (
  providerId: string,
  titleOf?: LivePlayRequest['source']['titleOf'],
): Partial<NowPlaying> => ({
  live: {
    channels: [{ id: titleOf ? 'p|7' : '7', name: 'News', group: '', logo: null, number: null }],
    index: 0,
    source: { providerId, resolve, titleOf },
  },
});

/** The stream of a title loads, and its player lists the tracks. */
function load(title: Partial<NowPlaying>): (string | null)[] {
  setPlayerState({ now: title as NowPlaying });
  tracks.reset();
  chosen.length = 0;
  playing = offered;
  tracks.onTracks(playing);
  tracks.onTracks(playing);
  return [...chosen];
}

beforeEach(() => {
  useSessionStore.setState({ session: { serverId: 's', userId: 'u' } as never });
  saveTrackPrefs(EMPTY_TRACK_PREFS);
});

test('a picked track comes back with the next episode and the same channel, and is never applied twice', () => {
  expect(load(episode('1'))).toEqual([]);
  tracks.selectAudio('a-de');
  tracks.selectSubtitle('s-en');
  tracks.selectSubtitle('gone');
  expect(chosen).toEqual(['a-de', 's-en']);
  expect(playerState().embedded).toMatchObject({ audioId: 'a-de', subtitleId: 's-en' });

  expect(load(episode('2'))).toEqual(['a-de', 's-en']);
  load(channel('p'));
  tracks.selectSubtitle(null);
  tracks.selectAudio('a-en');
  expect(load(episode('3'))).toEqual(['a-de', 's-en']);
  // The same channel, found in the list that joins all providers.
  expect(load(channel('*all', () => ({ providerId: 'p', channelId: '7' })))).toEqual([]);
});
