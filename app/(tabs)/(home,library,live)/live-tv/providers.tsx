export { ProvidersRoute as default } from '@/livetv/routes';
