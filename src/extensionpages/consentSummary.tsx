import type { ReactElement } from 'react';
import { Text, View } from 'react-native';
import type { ExtensionManifest } from '@/extensions/format/manifest';
import { SWITCHED_GRANTS } from '@/extensions/install/install';
import type { InstallCandidate } from '@/extensions/install/loadManifest';
import { pagesOf } from '@/extensions/manifest';
import { isSameServer, safeHost } from '@/extensions/origin';
import { describePermission, type ExtensionGrants, type GrantKey } from '@/extensions/permissions';
import { secretsOf } from '@/extensions/secrets';
import { scaled } from '@/theme/text';
import { useStyles, useTheme } from '@/theme/theme';
import { iconSize, mediaColors, radius } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Icon, type IconName } from '@/ui/icon';
import { Group, SettingsSwitch } from '@/ui/settingsRows';
import { makeSettingsStyles, ROW_ICON } from '@/ui/settingsStyles';
import { Touchable } from '@/ui/touchable';
import { makeConsentStyles } from './consentStyles';

/**
 * A TV's page moves with the focus: the focus stops here, for what stands between the switches of two extensions to be read.
 */
export const ReadingStop = ({ isOn, children }: { isOn: boolean; children: ReactElement }) =>
  isOn ? (
    <Touchable kind="row" radius={radius.lg}>
      {children}
    </Touchable>
  ) : (
    children
  );

type SummaryProps = {
  candidate: InstallCandidate;
  grants: ExtensionGrants;
  setGrant(key: GrantKey, value: boolean): void;
};

/** What an extension is, what it wants, and what it adds. */
export function Summary({
  candidate: { manifest, installed },
  grants,
  setGrant,
  stops,
}: SummaryProps & { stops: boolean }) {
  const styles = useStyles(makeConsentStyles);
  const before = installed ? ` · installed ${installed.manifest.version}` : '';
  return (
    <>
      <ReadingStop isOn={stops}>
        <View style={[styles.head, stops && styles.framed]}>
          <View style={styles.badge}>
            <Icon
              name="square.grid.2x2"
              size={isTvModern ? u(56) : scaled(iconSize.lg)}
              color={mediaColors.white}
            />
          </View>
          <View style={styles.texts}>
            <Text accessibilityRole="header" style={styles.name}>
              {manifest.name}
            </Text>
            <Text style={styles.detail}>
              {`Version ${manifest.version} · ${safeHost(manifest.baseUrl)}${before}`}
            </Text>
            {!!manifest.description && <Text style={styles.detail}>{manifest.description}</Text>}
          </View>
        </View>
      </ReadingStop>
      <Group title="Permissions" footer={installed && movedNote(installed.manifest, manifest)}>
        {manifest.permissions.map((permission, at) => (
          <PermissionRow
            key={permission}
            permission={permission}
            manifest={manifest}
            grants={grants}
            setGrant={setGrant}
            last={at === manifest.permissions.length - 1}
          />
        ))}
      </Group>
      <Group title="Adds">
        {additionsOf(manifest).map((text) => (
          <Addition key={text} text={text} />
        ))}
      </Group>
    </>
  );
}

/** It may be the same extension in a new place, or a stranger of the same name. */
function movedNote(before: ExtensionManifest, { name, baseUrl }: ExtensionManifest): string | undefined {
  if (isSameServer(before.baseUrl, baseUrl)) return undefined;
  const told = `Until now ${name} was at ${safeHost(before.baseUrl)}.`;
  return secretsOf(before).length
    ? `${told} Secret settings, such as keys, do not go along: enter them again in its settings.`
    : told;
}

const ICONS: Record<string, IconName> = {
  network: 'globe',
  playback: 'play.fill',
  downloads: 'arrow.down.circle',
};

function PermissionRow({
  permission,
  manifest,
  grants,
  setGrant,
  last,
}: Omit<SummaryProps, 'candidate'> & { permission: string; manifest: ExtensionManifest; last: boolean }) {
  const { c } = useTheme();
  const settings = useStyles(makeSettingsStyles);
  const styles = useStyles(makeConsentStyles);
  const text = describePermission(permission, manifest);
  if (!text) return null;
  const { title, detail, sensitive } = text;
  const key = SWITCHED_GRANTS.find((switched) => switched === permission);
  const toggle = key && (() => setGrant(key, !grants[key]));
  const row = (
    <>
      <Icon
        name={sensitive ? 'exclamationmark.triangle' : (ICONS[permission] ?? 'folder')}
        size={ROW_ICON}
        color={sensitive ? c.danger : c.text2}
      />
      <View style={[settings.row, settings.rowBody, !last && settings.rowBorder]}>
        <View style={styles.texts}>
          <Text style={[styles.permission, sensitive && styles.danger]}>{title}</Text>
          <Text style={styles.detail}>{detail}</Text>
        </View>
        {key && (
          <SettingsSwitch label={title} value={grants[key]} onChange={(value) => setGrant(key, value)} />
        )}
      </View>
    </>
  );
  const look = [settings.rowPad, sensitive && styles.sensitive];
  if (!key) return <View style={look}>{row}</View>;
  return (
    <Touchable
      kind="row"
      onPress={toggle}
      accessibilityRole="switch"
      accessibilityLabel={title}
      accessibilityState={{ checked: grants[key] }}
      style={look}
    >
      {row}
    </Touchable>
  );
}

function Addition({ text }: { text: string }) {
  const { c } = useTheme();
  const settings = useStyles(makeSettingsStyles);
  const styles = useStyles(makeConsentStyles);
  return (
    <View style={settings.rowPad}>
      <Icon name="checkmark" size={isTvModern ? u(34) : scaled(iconSize.sm)} color={c.accent} />
      <View style={[settings.row, settings.rowBody]}>
        <Text style={styles.added}>{text}</Text>
      </View>
    </View>
  );
}

function additionsOf(manifest: ExtensionManifest): string[] {
  const { itemActions, homeSections, shareTargets, panels, settings } = manifest.contributes;
  const placed = pagesOf(manifest).filter(({ placement }) => placement.tab || placement.library);
  const kinds: [string, readonly { title: string }[] | undefined][] = [
    ['Buttons on items', itemActions],
    ['Home rows', homeSections],
    ['Shared links', shareTargets],
    ['App pages (a tab or a Library tile)', placed],
    ['Web pages', panels],
  ];
  const lines = kinds.flatMap(([kind, entries]) =>
    entries?.length ? `${kind}: ${entries.map(({ title }) => title).join(', ')}` : [],
  );
  const count = settings?.length ?? 0;
  return count ? [...lines, `${count} ${count === 1 ? 'setting' : 'settings'}, filled in for you`] : lines;
}
