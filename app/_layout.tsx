import '@/features';

export { RootLayout as default } from '@/shell/root';
