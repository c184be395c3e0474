export { ExtensionEntryRoute as default } from '@/extensionpages/entry/entryScreen';
