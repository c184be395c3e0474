export { DownloadsLayout as default } from '@/shell/tabStack';
export const unstable_settings = { anchor: 'downloads' };
