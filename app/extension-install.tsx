export { ExtensionInstallScreen as default } from '@/extensionpages/installScreen';
