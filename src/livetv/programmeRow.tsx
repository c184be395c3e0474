import { memo, useState } from 'react';
import { Text, View } from 'react-native';
import type { ProgrammeHit } from '@/iptv/programmes/search';
import type { IptvChannel } from '@/iptv/records';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { radius, spacing, type } from '@/theme/tokens';
import { Button } from '@/ui/button';
import { joined } from '@/ui/format';
import { OptionSheet } from '@/ui/optionSheet';
import { Touchable } from '@/ui/touchable';
import { ChannelLogo } from './channelLogo';
import { numberedName, ROW_LOGO } from './channelRow';
import { clock, timeRange } from './clockTexts';
import { ProgressTrack } from './progressTrack';

type ProgrammeRowProps = {
  hit: ProgrammeHit;
  /** Where several providers were searched. */
  providerName?: string;
  /** The time, to the minute. */
  now: number;
  onPlay(hit: ProgrammeHit, channel: IptvChannel): void;
};

/** A programme that was found, with all channels that carry it. */
export const ProgrammeRow = memo(function ProgrammeRow({
  hit,
  providerName,
  now,
  onPlay,
}: ProgrammeRowProps) {
  const styles = useStyles(makeStyles);
  const { title, start, stop, onNow, channels } = hit;
  const [channel, ...others] = channels;
  if (!channel) return null;
  const times = timeRange(start, stop);
  const startsAt = `Starts at ${clock(start)}`;
  const label = [
    title,
    numberedName(channel),
    providerName && `from ${providerName}`,
    onNow ? `On now, ${times}` : startsAt,
  ];
  return (
    <View style={styles.row}>
      <Touchable
        kind="row"
        radius={radius.md}
        accessibilityRole="button"
        accessibilityLabel={label.filter(Boolean).join('. ')}
        accessibilityHint={isTV ? undefined : 'Plays the channel.'}
        onPress={() => onPlay(hit, channel)}
        containerStyle={styles.fill}
        style={({ pressed, hovered }) => [styles.main, (pressed || hovered) && styles.lit]}
      >
        <ChannelLogo uri={channel.logo} name={channel.name} size={ROW_LOGO} />
        <View style={styles.body}>
          <Text numberOfLines={2} style={styles.title}>
            {title}
          </Text>
          <Text numberOfLines={1} style={styles.meta}>
            {joined(channel.name, providerName, times)}
          </Text>
          {onNow ? (
            <ProgressTrack programme={hit} now={now} width={scaled(72)} />
          ) : (
            <Text style={styles.start}>{startsAt}</Text>
          )}
        </View>
      </Touchable>
      {others.length > 0 && (
        <OtherStreams title={title} channels={others} onPick={(other) => onPlay(hit, other)} />
      )}
    </View>
  );
});

type OtherStreamsProps = {
  title: string;
  channels: readonly IptvChannel[];
  onPick(channel: IptvChannel): void;
};

function OtherStreams({ title, channels, onPick }: OtherStreamsProps) {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Button
        variant="smallTonal"
        title={channels.length === 1 ? '+1 stream' : `+${channels.length} streams`}
        accessibilityLabel={`Other streams of ${title}`}
        onPress={() => setOpen(true)}
      />
      <OptionSheet
        visible={isOpen}
        title="Other streams"
        options={channels.map((channel) => ({ value: channel.id, label: numberedName(channel) }))}
        selected={[]}
        onSelect={(id) => {
          const channel = channels.find((other) => other.id === id);
          if (channel) onPick(channel);
        }}
        onClose={() => setOpen(false)}
      />
    </>
  );
}

const makeStyles = createStyles(({ c }) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: scaled(spacing.sm) },
  fill: { flex: 1 },
  main: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: scaled(spacing.md),
    padding: scaled(spacing.sm),
    borderRadius: radius.md,
  },
  lit: { backgroundColor: c.surface2 },
  body: { flex: 1, gap: scaled(spacing.xs) },
  title: { ...font(type.headline), color: c.text },
  meta: { ...font(type.footnote, { tabular: true }), color: c.text2 },
  start: { ...font(type.caption1, { tabular: true }), color: c.text3 },
}));
