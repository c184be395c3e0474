export { MusicLayout as default } from '@/shell/tabStack';
export const unstable_settings = { anchor: 'music' };
