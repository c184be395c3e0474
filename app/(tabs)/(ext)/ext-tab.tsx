export { ExtensionTabRoute as default } from '@/extensionpages/pages/pageScreen';
