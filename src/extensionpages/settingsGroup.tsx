import { own } from '@/basics/guards';
import { templateContext } from '@/extensions/context';
import { askText } from '@/extensions/flows/prompts';
import type { Option } from '@/extensions/format/calls';
import type { ExtensionSetting } from '@/extensions/format/manifest';
import type { InstalledExtension, SettingValue } from '@/extensions/records';
import { isSecret } from '@/extensions/secrets';
import { setValue, useExtensions } from '@/extensions/store';
import { ChoiceRow, SwitchRow } from '@/ui/settingsChoices';
import { Group, SettingsRow } from '@/ui/settingsRows';
import { toastWarning } from '@/ui/toast';

/** What the extension wants to know. Most of it the app has found out. */
export function SettingsGroup({ installed }: { installed: InstalledExtension }) {
  const { id, contributes } = installed.manifest;
  const state = useExtensions();
  const settings = contributes.settings ?? [];
  if (!settings.length) return null;
  const values = templateContext(installed, {}, state).settings ?? {};
  return (
    <Group title="Settings" footer="The app fills these in. Change one only if the extension asks you to.">
      {settings.map((setting, at) => (
        <SettingRow
          key={setting.key}
          extId={id}
          setting={setting}
          value={own(values, setting.key) as SettingValue}
          loaded={own(own(state.options, id), setting.key) ?? []}
          last={at === settings.length - 1}
        />
      ))}
    </Group>
  );
}

type SettingRowProps = {
  extId: string;
  setting: ExtensionSetting;
  value: SettingValue;
  loaded: Option[];
  last: boolean;
};

function SettingRow({ extId, setting, value, loaded, last }: SettingRowProps) {
  const store = (next: SettingValue) => {
    if (!setValue(extId, setting, next)) toastWarning('This device could not keep the text.');
  };
  const row = { icon: 'gearshape', label: setting.label, last } as const;
  if (setting.type === 'toggle') return <SwitchRow {...row} value={value === true} onChange={store} />;
  const text = String(value);
  if (setting.type === 'choice') {
    const { options } = setting;
    const label = (options ?? loaded).find((option) => option.value === text)?.label;
    return (
      <ChoiceRow
        {...row}
        options={options?.length ? options : loaded}
        selected={text}
        value={label ?? (text || 'Not set')}
        onSelect={store}
      />
    );
  }
  const secret = isSecret(setting);
  const edit = async () => {
    const { label: title, description: message, placeholder } = setting;
    const answer = await askText({ title, message, placeholder, secret, initial: secret ? '' : text });
    if (answer !== null) store(answer);
  };
  const shown = text && (secret ? '••••••' : text);
  return <SettingsRow {...row} value={shown || 'Not set'} onPress={() => void edit()} />;
}
