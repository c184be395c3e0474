import { useHomeSettings } from '@/home/homeSettings';
import { usePlaybackSettings } from '@/settings/playback';
import {
  TV_LOOK_CHOICES,
  type TvLookChoice,
  tvLook,
  tvLookLabel,
  tvLookPending,
  useTvLookSetting,
} from '@/theme/tvLook';
import {
  APPEARANCE_OPTIONS,
  type AppearanceChoice,
  confirmRestart,
  restartApp,
  useAppearance,
} from '@/ui/appearance';
import type { IconName } from '@/ui/icon';
import { CheckRow, ChoiceRow, SwitchRow } from '@/ui/settingsChoices';
import { Group } from '@/ui/settingsRows';

const APPEARANCE_ICONS: Record<AppearanceChoice, IconName> = {
  system: 'circle.lefthalf.filled',
  dark: 'moon.fill',
  light: 'sun.max.fill',
};

export function AppearanceSection() {
  const { choice, setChoice } = useAppearance();
  return (
    <Group
      title="Appearance"
      footer="System follows the light or dark setting of this device. Players are always dark."
    >
      {APPEARANCE_OPTIONS.map(({ value, label }) => (
        <CheckRow
          key={value}
          icon={APPEARANCE_ICONS[value]}
          label={label}
          checked={value === choice}
          last={value === APPEARANCE_OPTIONS.at(-1)?.value}
          onPress={() => setChoice(value)}
        />
      ))}
    </Group>
  );
}

const LOOK_LABELS: Record<TvLookChoice, string> = {
  auto: 'Auto: Modern, or Classic on Fire TV and in Lite mode',
  modern: 'Modern',
  classic: 'Classic',
};
const LOOKS = TV_LOOK_CHOICES.map((value) => ({ value, label: LOOK_LABELS[value] }));

export function TvLookSection() {
  const { choice, setChoice } = useTvLookSetting();
  // The look of "Auto" changes with Lite mode.
  const isPending = usePlaybackSettings(() => tvLookPending(choice));
  const choose = async (picked: TvLookChoice) => {
    setChoice(picked);
    if (tvLookPending(picked) && (await confirmRestart('Restart Quorvane to change the look?')))
      await restartApp();
  };
  const label = tvLookLabel(choice, tvLook);
  return (
    <Group
      title="Appearance"
      footer="Modern is the new design for TV. Classic is the earlier design. The change needs a restart."
    >
      <ChoiceRow
        icon="tv"
        label="TV look"
        options={LOOKS}
        selected={choice}
        value={isPending ? `${label} · restart to apply` : label}
        onSelect={choose}
        last
      />
    </Group>
  );
}

export function HomeSection() {
  const { music, update } = useHomeSettings();
  return (
    <Group title="Home" footer="Music keeps its own tab when its rows are off Home.">
      <SwitchRow
        icon="music.note"
        label="Show music on Home"
        value={music}
        onChange={(shown) => update({ music: shown })}
        last
      />
    </Group>
  );
}
