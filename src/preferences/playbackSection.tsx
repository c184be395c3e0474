import { fadeLabel } from '@/audio/fade';
import { loadPlayer } from '@/nowplaying/load';
import { HOLD_TOP_CHOICES, holdPaceLabel } from '@/settings/hold';
import { liteLabel, useLite } from '@/settings/lite';
import {
  FADE_CHOICES,
  LITE_CHOICES,
  type LiteMode,
  QUALITY_OPTIONS,
  qualityLabel,
  SKIP_OPTIONS,
  usePlaybackSettings,
} from '@/settings/playback';
import { isTV } from '@/theme/flags';
import { ChoiceRow, SwitchRow } from '@/ui/settingsChoices';
import { Group } from '@/ui/settingsRows';

const secondsLabel = (seconds: number) => `${seconds} s`;
const topLabel = (speed: number) => `Up to ${speed}×`;

const LITE_LABELS: Record<LiteMode, string> = {
  auto: 'Auto: on for devices with little memory',
  on: 'On',
  off: 'Off',
};

const SKIPS = SKIP_OPTIONS.map((value) => ({ value: value as number, label: secondsLabel(value) }));
const HOLDS = HOLD_TOP_CHOICES.map((value) => ({
  value,
  label: `${topLabel(value)} (${holdPaceLabel(value)})`,
}));
const FADES = FADE_CHOICES.map((value) => ({ value, label: fadeLabel(value) }));
const LITE_MODES = LITE_CHOICES.map((value) => ({ value, label: LITE_LABELS[value] }));

const notes = (fades: boolean) =>
  [
    'Autoplay similar music adds songs like the last ones when the queue ends. Load the whole video ahead uses more data and memory. It helps on a slow or unstable connection. Nothing is kept after the player closes.',
    isTV &&
      'Hold Left or Right on the remote to rewind or fast forward. The longer you hold, the faster it goes, up to the speed you choose.',
    fades && 'The crossfade lines up the beat of the next song where it can (not in Lite mode).',
    'Lite mode uses less memory: no previews on Home, and a page you leave is closed.',
    'Send Dolby audio to a receiver sends Dolby and DTS sound as it is, for an AV receiver or a soundbar. Leave it off when the sound comes from the TV or the device. It applies to the next video.',
  ]
    .filter(Boolean)
    .join(' ');

/** The session also takes back what it had added to the queue. */
const setAutoplay = async (on: boolean) => (await loadPlayer()).audioSession().setAutoplay(on);

export function PlaybackSection() {
  const { update, ...settings } = usePlaybackSettings();
  const isLite = useLite();
  return (
    <Group title="Playback" footer={notes(settings.fadeSeconds > 0)}>
      <ChoiceRow
        icon="gauge"
        label="Quality on Wi-Fi"
        title="Streaming quality on Wi-Fi"
        options={QUALITY_OPTIONS}
        selected={settings.wifiBitrate}
        value={qualityLabel(settings.wifiBitrate)}
        onSelect={(wifiBitrate) => update({ wifiBitrate })}
      />
      {!isTV && (
        <ChoiceRow
          icon="antenna.radiowaves.left.and.right"
          label="Quality on cellular"
          title="Streaming quality on cellular"
          options={QUALITY_OPTIONS}
          selected={settings.cellularBitrate}
          value={qualityLabel(settings.cellularBitrate)}
          onSelect={(cellularBitrate) => update({ cellularBitrate })}
        />
      )}
      <ChoiceRow
        icon="gobackward.10"
        label="Skip back"
        options={SKIPS}
        selected={settings.skipBackSeconds}
        value={secondsLabel(settings.skipBackSeconds)}
        onSelect={(skipBackSeconds) => update({ skipBackSeconds })}
      />
      <ChoiceRow
        icon="goforward.10"
        label="Skip forward"
        options={SKIPS}
        selected={settings.skipForwardSeconds}
        value={secondsLabel(settings.skipForwardSeconds)}
        onSelect={(skipForwardSeconds) => update({ skipForwardSeconds })}
      />
      {isTV && (
        <ChoiceRow
          icon="timer"
          label="Hold to seek"
          options={HOLDS}
          selected={settings.holdSeekTop}
          value={topLabel(settings.holdSeekTop)}
          onSelect={(holdSeekTop) => update({ holdSeekTop })}
        />
      )}
      <SwitchRow
        icon="forward.fill"
        label="Play next episode automatically"
        value={settings.autoplayNext}
        onChange={(autoplayNext) => update({ autoplayNext })}
      />
      <SwitchRow
        icon="music.note.list"
        label="Autoplay similar music"
        value={settings.autoplaySimilar}
        onChange={setAutoplay}
      />
      <ChoiceRow
        icon="speaker.wave.2.fill"
        label="Crossfade songs"
        options={FADES}
        selected={settings.fadeSeconds}
        onSelect={(fadeSeconds) => update({ fadeSeconds })}
      />
      <ChoiceRow
        icon="gauge"
        label="Lite mode"
        options={LITE_MODES}
        selected={settings.liteMode}
        value={liteLabel(settings.liteMode, isLite)}
        onSelect={(liteMode) => update({ liteMode })}
      />
      {isTV && (
        <SwitchRow
          icon="play.rectangle"
          label="Autoplay previews on Home"
          value={settings.previews}
          onChange={(previews) => update({ previews })}
        />
      )}
      <SwitchRow
        icon="square.stack.3d.up"
        label="Load the whole video ahead"
        value={settings.loadWholeVideo}
        onChange={(loadWholeVideo) => update({ loadWholeVideo })}
      />
      <SwitchRow
        icon="speaker.wave.3.fill"
        label="Send Dolby audio to a receiver"
        value={settings.audioPassthrough}
        onChange={(audioPassthrough) => update({ audioPassthrough })}
        last
      />
    </Group>
  );
}
