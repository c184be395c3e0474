export { LiveLayout as default } from '@/shell/tabStack';
export const unstable_settings = { anchor: 'live-tv/index' };
