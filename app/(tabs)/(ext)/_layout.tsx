export { ExtLayout as default } from '@/shell/tabStack';
export const unstable_settings = { anchor: 'ext-tab' };
