import { router } from 'expo-router';
import { profileRows, tvMenu } from '@/registry/faces';

const page = {
  group: '(home)',
  href: '/(tabs)/(home)/settings',
  path: '/settings',
  label: 'Settings',
  icon: 'gearshape',
} as const;

tvMenu.register({ id: 'settings', order: 100, useShown: () => ({ ...page, bottom: true }) });
profileRows.register({
  id: 'settings',
  order: 70,
  useShown: () => ({ icon: page.icon, label: page.label, onPress: () => router.push(page.href) }),
});
