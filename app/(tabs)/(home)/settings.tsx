export { SettingsScreen as default } from '@/preferences/settingsScreen';
