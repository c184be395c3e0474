/*
 * Lists the channels around the playing one in a sheet, below a pinned row that leads to the
 * search in Live TV. Choosing a channel hands its place in the whole list to the video session. On
 * a TV the key of the focused row is kept here and picks the channel that the card beside the list
 * describes.
 */
import { useState } from 'react';
import type { LiveChannelRef, LivePlayRequest } from '@/iptv/playRequests';
import { liveTvHref } from '@/livetv/links';
import { channelSearchPending, requestChannelSearch } from '@/livetv/searchRequest';
import { goTo } from '@/navigation/goTo';
import { tabGroupNow } from '@/navigation/groups';
import { isTV } from '@/theme/flags';
import { joined } from '@/ui/format';
import { videoSession } from '@/video/session';
import { closePlayer } from './leaving';
import { LiveChannelCard } from './liveCard';
import { PlayerSheet, type PlayerSheetSection } from './playerSheet';
import { closeSheet } from './screenState';

/** So many channels are listed before and after the playing one. */
const CHANNEL_WINDOW = 60;
/** A screen of Live TV that lies beneath the player takes the request sooner. */
const OPEN_SEARCH_MS = 400;

/**
 * Cuts a window out of the list: for index 100 it takes 40 to 160, for index 10 it starts at 0.
 * `slice` stops at the end of the list by itself.
 */
export function channelSection({ channels, index }: LivePlayRequest): PlayerSheetSection {
  const first = Math.max(0, index - CHANNEL_WINDOW);
  // Its group becomes the title just when it has no provider.
  const playing = channels[index];
  return {
    title: (!playing?.provider && playing?.group) || 'Channels',
    rows: channels
      .slice(first, index + CHANNEL_WINDOW + 1)
      .map(({ id, name, number, provider, group }, at) => ({
        key: id,
        label: typeof number !== 'number' ? name : `${number}  ${name}`,
        detail: joined(provider, group),
        selected: first + at === index,
        // A row counts from the start of the window, the session from the start of the list: with
        // `first` at 40, row 3 plays channel 43.
        onPress: () => videoSession().playChannelAt(first + at),
      })),
  };
}

type ChannelSheetProps = { live: LivePlayRequest | undefined; visible: boolean };

/** The channels around the one that plays. */
export function ChannelSheet({ live, visible }: ChannelSheetProps) {
  const [focused, setFocused] = useState<string | null>(null);
  const search = () => {
    // Must come before the timer looks: if a screen has taken the request by then, nothing is
    // pending and no navigation follows. The timer outlives the sheet, which closes with the
    // player.
    requestChannelSearch();
    closePlayer();
    setTimeout(() => {
      if (!channelSearchPending()) return;
      goTo(liveTvHref(isTV ? '(live)' : tabGroupNow('(library)')));
    }, OPEN_SEARCH_MS);
  };
  const playing = live?.channels[live.index];
  const searchRow = { key: 'search', label: 'Search channels', detail: 'By name or number, in Live TV' };
  return (
    <PlayerSheet
      visible={visible && !!live}
      title="Channels"
      aside={isTV && live && playing && <Aside live={live} playing={playing} focused={focused} />}
      sections={
        live && visible
          ? [
              { title: 'Search', pinned: true, rows: [{ ...searchRow, onPress: search }] },
              channelSection(live),
            ]
          : []
      }
      onFocusKey={setFocused}
      onClose={() => {
        // The next opening then starts with the card of the playing channel.
        setFocused(null);
        closeSheet();
      }}
    />
  );
}

type AsideProps = { live: LivePlayRequest; playing: LiveChannelRef; focused: string | null };

function Aside({ live: { channels, source }, playing, focused }: AsideProps) {
  // No focus, or the focus on the search row, finds no channel and falls back to the playing one.
  const channel = channels.find(({ id }) => id === focused) ?? playing;
  // Compares the objects themselves, which works because `playing` is taken from the same array.
  const isPlaying = channel === playing;
  return (
    <LiveChannelCard
      channel={channel}
      source={source}
      live={isPlaying}
      tag={isPlaying ? 'Playing' : 'Select to watch'}
    />
  );
}
