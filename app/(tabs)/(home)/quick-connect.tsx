export { QuickConnectScreen as default } from '@/signin/quickConnectScreen';
