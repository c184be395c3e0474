export { ExtensionPanelScreen as default } from '@/extensionpages/panel/panelScreen';
