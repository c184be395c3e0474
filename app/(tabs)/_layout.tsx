export { TabsLayout as default } from '@/shell/tabsLayout';
export const unstable_settings = { anchor: '(home)' };
