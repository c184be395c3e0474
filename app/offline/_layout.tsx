export { OfflineLayout as default } from '@/shell/offlineLayout';
