export { FilmsRoute as default } from '@/livetv/routes';
