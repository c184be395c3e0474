import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { beforeEach, expect, test, vi } from 'vitest';
import { isAudioItem } from '@/api/itemTypes';
import { useToastStore } from '@/ui/toast';
import { controlGate, playRouter } from './groupGates';
import { activePlayback, player, queueHere, stopVideoForAudio } from './player';
import { type AudioPlayback, installPlayer, type VideoPlayback } from './players';
import { initialPlayerState, leavePlayer, playerState, setPlayerState } from './store';

const steps = vi.hoisted(() => [] as string[]);
/** Notes each call; those of the names given end when the test says so. */
const recorder = vi.hoisted(() => (who: string) => {
  const waiting: (() => void)[] = [];
  const calls = new Proxy({} as Record<string, unknown>, {
    get: (_, name: string) => (request?: { item?: BaseItemDto; list?: BaseItemDto[]; Id?: string }) => {
      const what = request?.list?.map(({ Id }) => Id).join('') ?? request?.item?.Id ?? request?.Id ?? request;
      steps.push([who, name, what].filter((it) => it !== undefined).join(' '));
      return name.startsWith('stop') ? new Promise<void>((done) => waiting.push(done)) : Promise.resolve();
    },
  });
  return { calls, stopped: () => waiting.splice(0).forEach((done) => void done()) };
});
vi.mock('expo-router', () => ({ router: recorder('go').calls }));
const music = recorder('music');
const video = recorder('video');
installPlayer('audio', () => music.calls as unknown as AudioPlayback);
installPlayer('video', () => video.calls as unknown as VideoPlayback);

const settle = () => new Promise((resolve) => setTimeout(resolve));
const film = { Id: 'film', Type: 'Movie' as const };
const song = { Id: 'song', Type: 'Audio' as const };
const plays = (owner: 'audio' | 'video') => setPlayerState({ owner, now: { kind: owner } as never });

beforeEach(async () => {
  music.stopped();
  video.stopped();
  await settle();
  steps.length = 0;
  setPlayerState(initialPlayerState);
  playRouter.set(null);
  controlGate.set(null);
});

test('what goes to which player', () => {
  const kinds: BaseItemDto[] = [
    song,
    { Type: 'MusicAlbum' },
    { Type: 'Playlist', MediaType: 'Audio' },
    { MediaType: 'Audio' },
    { Type: 'Playlist', MediaType: 'Video' },
    film,
  ];
  expect(kinds.map(isAudioItem)).toEqual([true, true, true, true, false, false]);
});

test('one player makes way for the other; of two quick picks only the last one plays', async () => {
  plays('audio');
  player.play({ item: film });
  player.play({ item: song });
  expect(steps).toEqual(['music stopForVideo', 'video stop']);
  music.stopped();
  video.stopped();
  await settle();
  expect(steps.slice(2)).toEqual(['music play song']);
});

test('the session of a title is there while that waits, to hear of headphones that are pulled out', async () => {
  plays('audio');
  const session = vi.fn(() => video.calls as unknown as VideoPlayback);
  installPlayer('video', session);
  player.play({ item: film });
  expect(session).toHaveBeenCalled();
});

test('a title that is closed while it waits for the other player never plays', async () => {
  plays('audio');
  player.play({ item: film });
  await settle();
  leavePlayer('video');
  music.stopped();
  await settle();
  expect(steps).toEqual(['music stopForVideo', 'go navigate /player']);
});

test('a title is on its way before its page is drawn', async () => {
  player.play({ item: film });
  await settle();
  expect(steps).toEqual(['video play film', 'go navigate /player']);
});

test('the player belongs to what was picked while it still loads', async () => {
  player.play({ item: song });
  expect(playerState()).toMatchObject({ owner: 'audio', now: null, status: 'loading' });
  player.play({ item: { ...song, Id: 'other' } });
  activePlayback.pause();
  // The first song's session may end late: it must not take the player from the film.
  player.play({ item: film });
  leavePlayer('audio');
  expect(playerState().owner).toBe('video');
  await settle();
  expect(steps).toEqual(['music pause', 'music stopForVideo', 'go navigate /player']);
  music.stopped();
  await settle();
  // Nothing came of it.
  expect(playerState()).toEqual(initialPlayerState);
  player.play({ item: film });
  setPlayerState({ picked: film });
  await settle();
  expect(playerState()).toMatchObject({ owner: 'video', status: 'loading' });
});

test('a group takes the pick, and refuses what only this device could play', async () => {
  playRouter.set({ route: () => null, autoplay: () => true, queueLock: () => 'The host has the queue.' });
  player.play({ item: film });
  player.addToQueue(song);
  expect(useToastStore.getState().current?.text).toBe('The host has the queue.');
  const refusals = [
    () => player.playLive({} as never),
    () => player.playVod({} as never),
    () => player.playMedia({} as never),
  ].map((play) => {
    play();
    return useToastStore.getState().current?.text;
  });
  expect(refusals).toEqual([
    'Live TV does not play in a watch-together session. Leave the session first.',
    'IPTV films and series do not play in a watch-together session. Leave the session first.',
    'Extension media does not play in a watch-together session. Leave the session first.',
  ]);
  await settle();
  expect(steps).toEqual([]);
});

test('songs queued together keep their order', async () => {
  const list = ['a', 'b', 'c'].map((Id) => ({ Id }));
  queueHere(list, 'next');
  await settle();
  plays('audio');
  queueHere(list, 'next');
  await settle();
  expect(steps).toEqual(['music play abc', 'music playNext c', 'music playNext b', 'music playNext a']);
});

test('the controls reach whichever player is in use', async () => {
  activePlayback.togglePlay();
  plays('audio');
  activePlayback.resume();
  activePlayback.setMuted('toggle');
  plays('video');
  activePlayback.previous();
  activePlayback.selectTrack('subtitle', null);
  setPlayerState({ now: { kind: 'video', live: {} } as never });
  activePlayback.selectTrack('subtitle', null);
  expect(steps).toEqual([
    'video togglePlay',
    'music resume',
    'music setMuted true',
    'video previous',
    'video selectSubtitle ',
  ]);
  setPlayerState({ presentation: 'full' });
  void stopVideoForAudio();
  expect(playerState().presentation).toBe('hidden');
  expect(steps.slice(5)).toEqual(['go canGoBack', 'go back', 'video stop']);
});
