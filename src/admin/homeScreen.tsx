import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { queryClient } from '@/api/cache';
import { usePageParams } from '@/navigation/params';
import { useTabBottomPadding } from '@/navigation/tabBar';
import { isTV } from '@/theme/flags';
import { useStyles, useTheme } from '@/theme/theme';
import { sizes, spacing } from '@/theme/tokens';
import { tvm } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvFocusGuide } from '@/tvfocus/page';
import { TvScrollView } from '@/tvfocus/scroll';
import { Chevron, Group, LeadingIcon, SettingsRow } from '@/ui/settingsRows';
import { makeSettingsStyles } from '@/ui/settingsStyles';
import { Touchable } from '@/ui/touchable';
import { useAdminWide } from './kit/layout';
import { AdminGate, AdminPage } from './kit/page';
import { gap, length, makeAdminStyles } from './kit/styles';
import { openAdminSection } from './navigation';
import { ADMIN_SECTIONS, type AdminSection } from './sections';
import { ServerActionsGroup, WebDashboardGroup } from './serverActions';
import type { AdminTarget } from './useAdminAccess';

/** Reads again whatever the page shows of the server. */
export const refreshAll = (target: AdminTarget): Promise<void> =>
  queryClient.invalidateQueries({ queryKey: target.key });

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
  return (
    <AdminPage title="Admin" onRefresh={() => refreshAll(target)}>
      {FIRST.draw(target, false)}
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
    </AdminPage>
  );
}

/** The sections in a column of their own, the chosen one beside it. */
function WideHome({ target }: { target: AdminTarget }) {
  const admin = useStyles(makeAdminStyles);
  const { page, card } = useStyles(makeSettingsStyles);
  const { c } = useTheme();
  const [selected, setSelected] = useState(FIRST);
  const paddingBottom = useTabBottomPadding(spacing.huge);
  return (
    <View style={[styles.home, !isTV && page]}>
      <TvFocusGuide autoFocus style={[styles.column, { borderRightColor: c.separator }]}>
        <TvScrollView contentContainerStyle={[styles.sections, { paddingBottom }]}>
          <Text numberOfLines={2} style={admin.title}>
            {target.serverName}
          </Text>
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
        </TvScrollView>
      </TvFocusGuide>
      <TvFocusGuide autoFocus style={admin.fill}>
        <AdminPage key={selected.key} wide onRefresh={() => refreshAll(target)}>
          <Text accessibilityRole="header" style={admin.title}>
            {selected.label}
          </Text>
          {selected.draw(target, false)}
        </AdminPage>
      </TvFocusGuide>
    </View>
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
      style={({ pressed, hovered, focused }) => [
        rows.rowPad,
        selected && { backgroundColor: c.accentSoft },
        (pressed || hovered || (focused && !isTV)) && rows.rowPressed,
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

const styles = StyleSheet.create({
  home: { flex: 1, flexDirection: 'row' },
  column: { width: length(320, 520), borderRightWidth: sizes.hairline },
  sections: {
    gap: gap.parts,
    padding: length(spacing.lg, tvm.size.gutter),
    paddingTop: isTvModern ? 0 : spacing.lg,
  },
});
