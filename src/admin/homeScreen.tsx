import { useState } from 'react';
import { Text, View } from 'react-native';
import { usePageParams } from '@/navigation/params';
import { useStyles, useTheme } from '@/theme/theme';
import { Chevron, Group, LeadingIcon, SettingsRow } from '@/ui/settingsRows';
import { makeSettingsStyles } from '@/ui/settingsStyles';
import { isLit, Touchable } from '@/ui/touchable';
import { useAdminWide } from './kit/layout';
import { AdminGate, AdminPage } from './kit/page';
import { Split } from './kit/split';
import { makeAdminStyles } from './kit/styles';
import { openAdminSection } from './navigation';
import { ADMIN_SECTIONS, type AdminSection } from './sections';
import { useSystemInfo } from './sections/dashboard';
import { ServerActionsGroup, WebDashboardGroup } from './serverActions';
import type { AdminTarget } from './useAdminAccess';

/** Where a server's administration begins. */
export function AdminHomeScreen() {
  const { serverId } = usePageParams<{ serverId: string }>();
  const isWide = useAdminWide();
  return (
    <AdminGate serverId={serverId} title="Admin">
      {(target) => (isWide ? <WideHome target={target} /> : <NarrowHome target={target} />)}
    </AdminGate>
  );
}

const [FIRST, ...OTHERS] = ADMIN_SECTIONS as readonly [AdminSection, ...AdminSection[]];

function NarrowHome({ target }: { target: AdminTarget }) {
  const { isPending } = useSystemInfo(target);
  return (
    <AdminPage target={target} title="Admin">
      {FIRST.draw(target)}
      {/* The top of the page would push them away from a finger, and take them from a TV's focus. */}
      {!isPending && (
        <>
          <Group title="Manage">
            {OTHERS.map(({ key, label, icon }) => (
              <SettingsRow
                key={key}
                icon={icon}
                label={label}
                last={key === OTHERS.at(-1)?.key}
                onPress={() => openAdminSection(target.serverId, key)}
              />
            ))}
          </Group>
          <WebDashboardGroup target={target} />
          <ServerActionsGroup target={target} />
        </>
      )}
    </AdminPage>
  );
}

/** The sections in a column of their own, the chosen one beside it. */
function WideHome({ target }: { target: AdminTarget }) {
  const admin = useStyles(makeAdminStyles);
  const { card } = useStyles(makeSettingsStyles);
  const [selected, setSelected] = useState(FIRST);
  const column = (
    <>
      <View accessibilityRole="tablist" style={card}>
        {ADMIN_SECTIONS.map((section) => (
          <SectionTab
            key={section.key}
            section={section}
            selected={section === selected}
            onPress={() => setSelected(section)}
          />
        ))}
      </View>
      <WebDashboardGroup target={target} />
      <ServerActionsGroup target={target} />
    </>
  );
  return (
    <Split title={target.serverName} column={column}>
      <AdminPage key={selected.key} target={target} wide>
        <Text accessibilityRole="header" style={admin.title}>
          {selected.label}
        </Text>
        {selected.draw(target)}
      </AdminPage>
    </Split>
  );
}

function SectionTab({
  section,
  selected,
  onPress,
}: {
  section: AdminSection;
  selected: boolean;
  onPress: () => void;
}) {
  const { c } = useTheme();
  const rows = useStyles(makeSettingsStyles);
  const isLast = section === ADMIN_SECTIONS.at(-1);
  return (
    <Touchable
      kind="row"
      single={false}
      onPress={onPress}
      firstFocus={selected}
      accessibilityRole="tab"
      accessibilityLabel={section.label}
      accessibilityState={{ selected }}
      style={(state) => [
        rows.rowPad,
        selected && { backgroundColor: c.accentSoft },
        isLit(state) && rows.rowPressed,
      ]}
    >
      <LeadingIcon name={section.icon} />
      <View style={[rows.row, rows.rowBody, !isLast && rows.rowBorder]}>
        <Text numberOfLines={1} style={[rows.label, selected && { color: c.accent, fontWeight: '600' }]}>
          {section.label}
        </Text>
        {selected && <Chevron />}
      </View>
    </Touchable>
  );
}
