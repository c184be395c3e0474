export { ExtensionsScreen as default } from '@/extensionpages/extensionsScreen';
