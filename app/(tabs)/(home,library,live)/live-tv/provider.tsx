export { ProviderRoute as default } from '@/livetv/routes';
