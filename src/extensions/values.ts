import { own } from '@/basics/guards';
import type { ExtensionManifest, ExtensionSetting, SettingSource } from './format/manifest';
import { type AccountExtensions, SECRET_MARK, type SettingValue } from './records';
import { isSecret } from './secrets';

/** The signed-in account, as settings can take its facts over. */
export type AccountFacts = {
  serverUrl: string;
  serverId: string;
  userId: string;
  userName: string;
  isAdmin: boolean;
};

const sourceValue = (
  source: SettingSource | undefined,
  facts: AccountFacts | null,
): SettingValue | undefined =>
  source && facts ? facts[source.slice('jellyfin.'.length) as keyof AccountFacts] : undefined;

type Slice = Pick<AccountExtensions, 'values' | 'auto' | 'options'>;

/** What an extension's requests see of its settings: the user's choice, else the best guess. */
export function effectiveValues(
  { id, contributes }: Pick<ExtensionManifest, 'id' | 'contributes'>,
  { values, auto, options }: Slice,
  facts: AccountFacts | null,
  secret: (key: string) => string | null,
): Record<string, SettingValue> {
  const effective = (setting: ExtensionSetting): SettingValue => {
    const { key } = setting;
    const member = own(own(values, id), key);
    if (isSecret(setting)) return (member === undefined ? null : secret(key)) ?? setting.default ?? '';
    const chosen = (member === SECRET_MARK ? undefined : member) ?? own(own(auto, id), key);
    switch (setting.type) {
      case 'text':
        return chosen ?? sourceValue(setting.source, facts) ?? setting.default ?? '';
      case 'toggle':
        return chosen ?? sourceValue(setting.source, facts) ?? setting.default ?? false;
      case 'choice': {
        const loaded = own(own(options, id), key);
        return chosen ?? setting.default ?? setting.options?.[0]?.value ?? loaded?.[0]?.value ?? '';
      }
    }
  };
  return Object.fromEntries((contributes.settings ?? []).map((setting) => [setting.key, effective(setting)]));
}
