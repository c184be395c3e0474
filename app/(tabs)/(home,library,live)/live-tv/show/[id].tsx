export { ShowRoute as default } from '@/livetv/routes';
