export { ExtensionPageRoute as default } from '@/extensionpages/pages/pageScreen';
