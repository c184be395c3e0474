export { ExtensionScreen as default } from '@/extensionpages/extensionScreen';
