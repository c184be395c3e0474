import { useState } from 'react';
import { View } from 'react-native';
import { useHomeSettings } from '@/home/homeSettings';
import { Checkmark } from '@/servers/rowParts';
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
import { OptionSheet } from '@/ui/optionSheet';
import { Group, SettingsRow, SettingsSwitch } from '@/ui/settingsRows';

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
        <SettingsRow
          key={value}
          icon={APPEARANCE_ICONS[value]}
          label={label}
          role="radio"
          checked={value === choice}
          trailing={value === choice ? <Checkmark /> : <View />}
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

export function TvLookSection() {
  const { choice, setChoice } = useTvLookSetting();
  const [open, setOpen] = useState(false);
  const choose = async (picked: TvLookChoice) => {
    setOpen(false);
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
      <SettingsRow
        icon="tv"
        label="TV look"
        value={tvLookPending(choice) ? `${label} · restart to apply` : label}
        onPress={() => setOpen(true)}
        last
      />
      <OptionSheet
        visible={open}
        title="TV look"
        options={TV_LOOK_CHOICES.map((value) => ({ value, label: LOOK_LABELS[value] }))}
        selected={[choice]}
        onSelect={choose}
        onClose={() => setOpen(false)}
      />
    </Group>
  );
}

const MUSIC = 'Show music on Home';

export function HomeSection() {
  const { music, update } = useHomeSettings();
  const change = (value: boolean) => update({ music: value });
  return (
    <Group title="Home" footer="Music keeps its own tab when its rows are off Home.">
      <SettingsRow
        icon="music.note"
        label={MUSIC}
        role="switch"
        checked={music}
        trailing={<SettingsSwitch value={music} onChange={change} label={MUSIC} />}
        last
        onPress={() => change(!music)}
      />
    </Group>
  );
}
