import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useApi } from '@/accounts/session';
import { templateContext } from '@/extensions/context';
import { resolveOnOrigin } from '@/extensions/origin';
import type { InstalledExtension } from '@/extensions/records';
import { refreshExtension } from '@/extensions/refreshes';
import { useExtensions } from '@/extensions/store';
import { encodeValue, render } from '@/extensions/templates';
import { goBack } from '@/navigation/goTo';
import { useOpenInTab } from '@/navigation/groups';
import { usePageParams } from '@/navigation/params';
import { useTabSlotPage } from '@/navigation/placement';
import { showsWebPages, WebPanel } from '@/platform/webPanel';
import { useStyles, useTheme } from '@/theme/theme';
import { ModalHeader } from '@/ui/modalHeader';
import { makeSettingsStyles } from '@/ui/settingsStyles';
import { EmptyState } from '@/ui/states';
import { handleBridgeRequest, readBridgeMessage } from './bridge';
import { panelHandlers } from './handlers';

function addressOf(ext: InstalledExtension | undefined, panelId: string): string | null {
  const panel = ext?.manifest.contributes.panels?.find(({ id }) => id === panelId);
  if (!ext || !panel) return null;
  try {
    return resolveOnOrigin(ext.manifest.baseUrl, render(panel.url, templateContext(ext), encodeValue)).href;
  } catch {
    return null;
  }
}

/** A web page of an extension, over the tabs. */
export function ExtensionPanelScreen() {
  const { ext: extId = '', panel: panelId = '' } = usePageParams<{ ext?: string; panel?: string }>();
  const ext = useExtensions(({ list }) => list.find(({ manifest }) => manifest.id === extId));
  const styles = useStyles(makeSettingsStyles);
  const access = useApi();
  const { scheme } = useTheme();
  const tabPage = useTabSlotPage();
  const openInTab = useOpenInTab();
  const [hasStopped, setStopped] = useState(false);
  // The page may have changed what the lists beneath show.
  useEffect(() => () => void refreshExtension(extId), [extId]);

  const panel = ext?.manifest.contributes.panels?.find(({ id }) => id === panelId);
  const url = addressOf(ext, panelId);
  const body = () => {
    if (!ext || !url)
      return (
        <EmptyState
          icon="square.grid.2x2"
          title="Panel not found"
          message="The extension is off or removed, or it has no such panel."
        />
      );
    if (!ext.enabled)
      return (
        <EmptyState
          icon="square.grid.2x2"
          title={`${ext.manifest.name} is off`}
          message="Turn it on in Settings, Extensions."
        />
      );
    if (!showsWebPages())
      return (
        <EmptyState
          icon="square.grid.2x2"
          title="No web pages here"
          message="This device cannot show them. Use the app on a phone or a tablet."
        />
      );
    if (hasStopped)
      return (
        <EmptyState
          icon="exclamationmark.triangle"
          title="The page stopped"
          message="The page stopped. Open it again."
        />
      );
    const handlers = panelHandlers(ext, { access, scheme, tabPage, openInTab });
    return (
      <WebPanel
        url={url}
        origin={new URL(ext.manifest.baseUrl).origin}
        onMessage={async (data) => {
          const request = readBridgeMessage(data);
          return request && handleBridgeRequest(request, handlers);
        }}
        onStopped={() => setStopped(true)}
        style={fill}
      />
    );
  };
  return (
    <View style={[fill, styles.page]}>
      <ModalHeader title={panel?.title ?? ext?.manifest.name ?? 'Extension'} onClose={goBack} />
      {body()}
    </View>
  );
}

const { fill } = StyleSheet.create({ fill: { flex: 1 } });
