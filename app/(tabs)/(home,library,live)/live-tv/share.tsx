export { ShareRoute as default } from '@/livetv/routes';
