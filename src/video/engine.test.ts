import { beforeEach, expect, test, vi } from 'vitest';
import { usePlaybackSettings } from '@/settings/playback';
import { platformVideo, player } from '../../tests/unit/videoPlayer';
import { NativeEngine } from './engine';
import type { EngineEvent } from './engineEvents';

vi.mock('@/platform/video', () => ({ ...platformVideo, isPictureInPictureSupported: () => true }));
vi.mock('@/platform/appState', () => ({ currentAppState: () => 'background', whenInFront: () => () => {} }));

let engine: NativeEngine;
let told: EngineEvent[] = [];
const last = (type: EngineEvent['type']) => told.findLast((event) => event.type === type);
beforeEach(() => {
  vi.useFakeTimers();
  engine = new NativeEngine();
  told = [];
  engine.subscribe((event) => told.push(event));
});

function play(uri: string, startSeconds = 0) {
  engine.load({ uri, isHls: false, startSeconds, title: uri });
  player().start();
}

test('the player names the track that was chosen in the episode before: only this choice counts', () => {
  play('first');
  player().availableAudioTracks = [
    { id: 'en', language: 'en' },
    { id: 'ja', language: 'ja' },
  ];
  engine.embedded.selectAudio('id:ja');
  player().tell('audioTrackChange');
  expect(last('embedded')).toMatchObject({ tracks: { audioId: 'id:ja' } });
  play('second');
  expect(player().audioTrack).toMatchObject({ id: 'ja' });
  expect(last('embedded')).toMatchObject({ tracks: { audioId: null } });
});

test('a stream with headers tells of itself only once it is ready', () => {
  engine.load({ uri: 'film', isHls: false, startSeconds: 0, title: 'film', headers: { key: 'own' } });
  player().duration = 90;
  player().tell('statusChange', { status: 'readyToPlay' });
  expect(last('duration')).toMatchObject({ duration: 90 });
  expect(last('embedded')).toBeDefined();
});

test('what is loaded stays on the bar while a jump loads', () => {
  play('film', 100);
  const reach = (currentTime: number, bufferedPosition: number) => {
    player().tell('timeUpdate', { currentTime, bufferedPosition });
    return (last('time') as { buffered: number }).buffered;
  };
  expect(reach(101, 140)).toBe(140);
  engine.seekTo(120);
  expect(reach(120, 0)).toBe(140);
  engine.seekTo(50);
  expect(reach(50, 0)).toBe(50);
  expect(reach(51, 70)).toBe(70);
});

test.each([
  [true, 0],
  [false, 1],
])('a small window that is promised: when it opens %s, nothing else is needed', (opens, calls) => {
  const act = vi.fn();
  engine.smallWindow.unlessOpen(act);
  if (opens) engine.pipChanged(true);
  vi.runAllTimers();
  expect(act).toHaveBeenCalledTimes(calls);
});

test('the screen may go dark over a film that was paused as it loaded, and stays on for the next one', () => {
  play('first');
  player().wait();
  engine.pause();
  expect(player().keepScreenOnWhilePlaying).toBe(false);
  play('second');
  expect(player().keepScreenOnWhilePlaying).toBe(true);
});

test('sound for a receiver is chosen with the player: the title in it keeps the way it began', () => {
  const choose = (audioPassthrough: boolean) => usePlaybackSettings.setState({ audioPassthrough });
  play('film');
  choose(true);
  expect(engine.sendsUndecoded).toBe(false);
  engine.unload();
  expect(engine.sendsUndecoded).toBe(true);
  play('next');
  choose(false);
  expect(engine.sendsUndecoded).toBe(true);
});
