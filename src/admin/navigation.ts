import { router } from 'expo-router';

// The pages stand in the Home tab, wherever they are opened from.

export const openAdmin = (serverId: string): void =>
  router.push({ pathname: '/(tabs)/(home)/admin/[serverId]', params: { serverId } });

export const openAdminSection = (serverId: string, section: string): void =>
  router.push({ pathname: '/(tabs)/(home)/admin/[serverId]/[section]', params: { serverId, section } });

export const openAdminUser = (serverId: string, userId: string): void =>
  router.push({ pathname: '/(tabs)/(home)/admin/[serverId]/user/[userId]', params: { serverId, userId } });

export const openAdminLog = (serverId: string, name: string): void =>
  router.push({ pathname: '/(tabs)/(home)/admin/[serverId]/log/[name]', params: { serverId, name } });
