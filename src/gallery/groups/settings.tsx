/*
 * Lays out a settings page with one or more of each kind of row, including a title and labels that
 * are too long for their place. The choice, switch and check rows work, but their values live in
 * local state and are gone when the page unmounts. The rows that would lead somewhere share one
 * handler, which just raises a toast.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { useStyles } from '@/theme/theme';
import { ModalHeader } from '@/ui/modalHeader';
import { CheckRow, ChoiceRow, SwitchRow } from '@/ui/settingsChoices';
import { ActionRow, Group, InfoRow, SettingsRow } from '@/ui/settingsRows';
import { makeSettingsStyles } from '@/ui/settingsStyles';
import { toast } from '@/ui/toast';

/**
 * `value` is what the state holds and `label` what is shown, so the initial quality of 0 selects
 * Automatic.
 */
const QUALITIES = [
  { value: 0, label: 'Automatic' },
  { value: 1080, label: 'As good as this screen shows, if the connection carries it' },
];

export function Settings() {
  const styles = useStyles(makeSettingsStyles);
  const [on, setOn] = useState(true);
  const [quality, setQuality] = useState(0);
  // Holds the label itself, so it must equal one of the three strings in the list below, or no row
  // is checked. The list's end is marked by comparing with 'Light', which has to change along with
  // the order.
  const [look, setLook] = useState('Dark');
  const press = () => toast('Pressed');
  return (
    <View style={[styles.page, styles.inner]}>
      <ModalHeader title="A modal page with a title that is much too long for its one line" onClose={press} />
      <Group title="Playback" footer="A note under the card tells what the settings above do.">
        <ChoiceRow
          icon="gauge"
          label="Quality"
          options={QUALITIES}
          selected={quality}
          onSelect={setQuality}
        />
        <SettingsRow
          icon="forward.end.fill"
          label="Skip intros and recaps without asking first"
          value="Always"
          onPress={press}
        />
        <SwitchRow icon="play.rectangle" label="Play the next episode" value={on} onChange={setOn} last />
      </Group>
      <Group title="Appearance">
        {['System', 'Dark', 'Light'].map((label) => (
          <CheckRow
            key={label}
            icon="circle.lefthalf.filled"
            label={label}
            checked={look === label}
            onPress={() => setLook(label)}
            last={label === 'Light'}
          />
        ))}
      </Group>
      <Group>
        <InfoRow icon="info.circle" label="Version" value="0.1.0" />
        <InfoRow icon="server.rack" label="Address" value="https://media.example.org:8920/a/long/path" last />
      </Group>
      <Group>
        <ActionRow label="Sign out" onPress={press} />
      </Group>
      <Group>
        <ActionRow label="Delete the server" onPress={press} disabled />
      </Group>
    </View>
  );
}
