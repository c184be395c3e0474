export { ShareScreen as default } from '@/extensionpages/shareScreen';
