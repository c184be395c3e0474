import { startDownloads } from '@/downloader/downloads';
import { useDownloadsBadge } from '@/downloads/hooks';
import { downloadsSupported } from '@/downloads/lookups';
import { hosts, phoneTabs, profileRows, services, settingsSections } from '@/registry/faces';
import { homeSections } from '@/registry/homeSections';
import { DownloadedFirst, DownloadedLast } from './homeRow';
import { useDownloadsRow } from './profileRow';
import { DownloadQualityHost } from './qualityHost';
import { DownloadsSection } from './settingsSection';

const useDownloadsTab = () =>
  ({
    group: '(saved)',
    href: '/downloads',
    label: 'Downloads',
    icon: 'arrow.down.circle',
    selectedIcon: 'arrow.down.circle.fill',
    badge: useDownloadsBadge(),
  }) as const;

if (downloadsSupported) {
  services.register({ id: 'downloads', order: 10, signedIn: false, start: () => startDownloads() });
  hosts.register({
    id: 'downloadQuality',
    order: 50,
    signedIn: true,
    component: () => <DownloadQualityHost />,
  });
  phoneTabs.register({ id: 'downloads', order: 60, useShown: useDownloadsTab });
  profileRows.register({ id: 'downloads', order: 40, useShown: () => useDownloadsRow() });
  settingsSections.register({ id: 'downloads', order: 90, component: () => <DownloadsSection /> });
  homeSections.register({ id: 'builtin.downloadedOffline', order: 5, component: () => <DownloadedFirst /> });
  homeSections.register({ id: 'builtin.downloaded', order: 50, component: () => <DownloadedLast /> });
}
