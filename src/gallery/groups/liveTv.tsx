/*
 * Shows channel rows, programme rows and the player's channel card with made-up data, so it needs
 * no provider and no guide. Small builders make channels, programmes and live sources, and times
 * are counted from one moment taken when the module loads. Only the favourites change while the
 * page is open.
 */
import { useState } from 'react';
import { View } from 'react-native';
import type { ProviderChannel } from '@/iptv/merged';
import type { LiveSource } from '@/iptv/playRequests';
import { ChannelRow } from '@/livetv/channelRow';
import { ProgrammeRow } from '@/livetv/programmeRow';
import { LiveChannelCard } from '@/player/liveCard';
import { darkTheme, ThemeContext } from '@/theme/theme';
import { Section } from '../parts';

const MINUTE = 60_000;
/**
 * Taken once, so programmes and the `now` given to the rows stay in step however often the page
 * renders.
 */
const NOW = Date.now();
const LONG = 'The Northern Harbour Channel for Films, Series and Everything Else HD+ (Backup 2)';

/**
 * `more` is spread last and so can replace the group. The key joins provider and channel id, as in
 * 'a|2'.
 */
const channel = (id: string, name: string, more: object = {}): ProviderChannel => ({
  key: `a|${id}`,
  providerId: 'a',
  channel: { id, name, group: 'General', ...more },
});
/**
 * Awkward cases: a very long name and group with a six-digit number, a right-to-left name with an
 * empty group and no number, and a name of punctuation only with a logo address.
 */
const ROWS = [
  channel('1', 'Kestrel', { number: 1 }),
  channel('2', LONG, { number: 123_456, group: LONG }),
  channel('3', 'قناة الواحة', { group: '' }),
  channel('4', '!!!', { number: 4, logo: 'http://localhost:1/none.png' }),
];

/**
 * `from` is in minutes relative to NOW and may be negative: on(title, -40, 61) began 40 minutes
 * ago and stops in 21.
 */
const on = (title: string, from: number, minutes: number) => ({
  title,
  start: NOW + from * MINUTE,
  stop: NOW + (from + minutes) * MINUTE,
});
/**
 * Without a second argument, `next` is the same as `now`; source(null) therefore has neither.
 */
const source = (now: ReturnType<typeof on> | null, next = now): LiveSource => ({
  providerId: 'a',
  // Offers no stream candidates, as the cards only need the guide.
  resolve: async () => ({ candidates: [], userAgent: null, unsupported: null }),
  nowNext: () => ({ now, next }),
});
/**
 * The second programme starts at minute 21, just where the first one stops.
 */
const guided = source(on('Breakfast at the Quay', -40, 61), on(LONG, 21, 90));
const unguided = source(null);
const ref = { id: '1', name: 'Kestrel', group: 'General', number: 1 };

export function LiveTv() {
  // Starts with the key of the channel with the long name. Both channel sections read this list,
  // so a heart pressed in one changes in the other.
  const [hearts, setHearts] = useState(['a|2']);
  const toggle = ({ key }: ProviderChannel) =>
    setHearts((old) => (old.includes(key) ? old.filter((one) => one !== key) : [...old, key]));
  const rows = (providerLabel?: string) =>
    ROWS.map((row, at) => (
      <ChannelRow
        key={row.key}
        row={row}
        favourite={hearts.includes(row.key)}
        playing={at === 0}
        now={NOW}
        showNext
        numbered
        providerLabel={providerLabel}
        onPlay={() => {}}
        onToggleFavourite={toggle}
        onFocusRow={() => {}}
      />
    ));
  const hit = { key: 'a', providerId: 'a', channels: [{ id: '1', name: 'Kestrel', group: '' }] };
  return (
    <>
      <Section title="Channels">
        <View>{rows()}</View>
      </Section>
      <Section title="Channels of several providers">
        <View>{rows('A provider with a long name')}</View>
      </Section>
      <Section title="Programmes">
        <ProgrammeRow hit={{ ...hit, ...on(LONG, -20, 60), onNow: true }} now={NOW} onPlay={() => {}} />
        <ProgrammeRow hit={{ ...hit, ...on('News', 20, 60), onNow: false }} now={NOW} onPlay={() => {}} />
      </Section>
      <Section title="The player's card">
        <ThemeContext value={darkTheme}>
          <LiveChannelCard channel={ref} source={guided} live focused />
          <LiveChannelCard
            channel={{ ...ref, name: LONG }}
            source={guided}
            live={false}
            tag="OK to watch now"
          />
          <LiveChannelCard channel={{ id: '3', name: '!!!', group: '' }} source={unguided} live />
        </ThemeContext>
      </Section>
    </>
  );
}
