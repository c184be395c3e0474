import { beforeEach, expect, test } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { type EmbeddedTrack, type EmbeddedTracks, playerState } from '@/playback/store';
import { trackKeyOf } from './sources/externalTitle';
import { LiveChannel } from './sources/liveChannel';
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
const engine = { embedded: { selectAudio: choose('audioId'), selectSubtitle: choose('subtitleId') } };
let tracks = new StreamTracks(engine, '');

const episode = (id: string) =>
  trackKeyOf('p', { id, kind: 'episode', title: id, poster: null, seriesId: 'series' });
const channel = (providerId: string, id: string, titleOf?: () => { providerId: string; channelId: string }) =>
  new LiveChannel({
    channels: [{ id, name: 'News', group: '', logo: null, number: null }],
    index: 0,
    source: { providerId, resolve: () => Promise.reject(new Error('not asked')), titleOf },
  }).trackKey;

/** The stream of a title loads, and its player lists the tracks. */
function load(key: string): (string | null)[] {
  tracks = new StreamTracks(engine, key);
  tracks.reset();
  chosen.length = 0;
  playing = offered;
  tracks.found(playing);
  tracks.found(playing);
  return [...chosen];
}

beforeEach(() => {
  useSessionStore.setState({ session: { serverId: 's', userId: 'u' } as never });
  saveTrackPrefs(EMPTY_TRACK_PREFS);
});

test('a picked track comes back with the next episode and the same channel, and is never applied twice', () => {
  expect(load(episode('1'))).toEqual([]);
  tracks.selectEmbeddedAudio('a-de');
  tracks.selectEmbeddedSubtitle('s-en');
  tracks.selectEmbeddedSubtitle('gone');
  expect(chosen).toEqual(['a-de', 's-en']);
  expect(playerState().embedded).toMatchObject({ audioId: 'a-de', subtitleId: 's-en' });

  expect(load(episode('2'))).toEqual(['a-de', 's-en']);
  load(channel('p', '7'));
  tracks.selectEmbeddedSubtitle(null);
  tracks.selectEmbeddedAudio('a-en');
  expect(load(episode('3'))).toEqual(['a-de', 's-en']);
  // The same channel, found in the list that joins all providers.
  expect(load(channel('*all', 'p|7', () => ({ providerId: 'p', channelId: '7' })))).toEqual([]);
});
