import { useEffect, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import type { LiveChannelRef, LivePlayRequest } from '@/iptv/playRequests';
import { type PlayerState, playerState, usePlayerStore } from '@/playback/store';
import { isTV } from '@/theme/flags';
import { joined } from '@/ui/format';
import { videoSession } from '@/video/session';
import {
  openSheet,
  screenState,
  setScreenState,
  togglePlay,
  usePlayerScreen,
  wakeControls,
} from './screenState';
import { type ZapEvent, type ZapState, zapDeadline, zapReducer } from './zapping';

// A list of live channels in the player: stepping through it, and what shows of it.

const listOf = ({ now }: PlayerState) => now?.live;
export const useLiveList = () => usePlayerStore(listOf);

export function sendZap(event: ZapEvent): void {
  const { state, tune } = zapReducer(screenState().zap, event);
  setScreenState({ zap: state });
  if (tune !== null) videoSession().playChannelAt(tune);
}

/** At once, without showing the choice first. */
export function zapNow(delta: 1 | -1): void {
  const live = listOf(playerState());
  if (!live) return;
  const { length } = live.channels;
  videoSession().playChannelAt((live.index + delta + length) % length);
  if (!isTV || screenState().controlsVisible) wakeControls();
}

/** Select while a channel is being chosen plays it, wherever the focus is. False when none is. */
export function watchChoice(): boolean {
  const live = listOf(playerState());
  if (!live || screenState().zap.phase !== 'choosing') return false;
  sendZap({ type: 'select', current: live.index, now: Date.now() });
  return true;
}

/** Select on the channel that shows, or on the picture. */
export function selectLive({ channels }: LivePlayRequest): void {
  if (watchChoice()) return;
  if (channels.length > 1) openSheet('channels');
  else togglePlay();
}

const LINE_MS = 15_000;

/** The number of the channel and what is on. */
export function useLiveLine(): string {
  const live = useLiveList();
  const [line, setLine] = useState('');
  useEffect(() => {
    const tell = () => setLine(live ? lineOf(live) : '');
    tell();
    if (!live) return;
    const timer = setInterval(tell, LINE_MS);
    return () => clearInterval(timer);
  }, [live]);
  return line;
}

function lineOf({ channels, index, source }: LivePlayRequest): string {
  const channel = channels[index];
  if (!channel) return '';
  const { id, number, group } = channel;
  return joined(String(number ?? ''), source.nowLine?.(id) || group);
}

export type ShownChannel = { channel: LiveChannelRef; isPlaying: boolean; tag: string | null };

/** The channel that is being chosen, else the one that plays. */
export function shownChannel({ channels, index }: LivePlayRequest, zap: ZapState): ShownChannel | null {
  const wanted = zap.phase === 'idle' ? undefined : channels[zap.index];
  const channel = wanted ?? channels[index];
  if (!channel) return null;
  const isPlaying = channel === channels[index];
  const tag = zap.phase !== 'choosing' ? null : isPlaying ? 'Playing' : 'OK to watch now';
  return { channel, isPlaying, tag };
}

/** The banner comes with every channel, and a choice is tuned after a while. */
export function useZapTimers(): void {
  const zap = usePlayerScreen((state) => state.zap);
  useEffect(() => {
    const until = zapDeadline(zap);
    if (until === null) return;
    // A browser's timer may fire a moment too soon.
    const tick = () =>
      sendZap({ type: 'tick', current: listOf(playerState())?.index ?? 0, now: Math.max(Date.now(), until) });
    const timer = setTimeout(tick, until - Date.now());
    return () => clearTimeout(timer);
  }, [zap]);

  const playing = usePlayerStore(
    useShallow((state) => {
      const live = listOf(state);
      return { id: live?.channels[live.index]?.id, index: live?.index ?? 0 };
    }),
  );
  useEffect(() => {
    const { id, index } = playing;
    if (!isTV || !id || screenState().zap.phase === 'choosing') return;
    sendZap({ type: 'tuned', current: index, now: Date.now() });
  }, [playing]);
}
