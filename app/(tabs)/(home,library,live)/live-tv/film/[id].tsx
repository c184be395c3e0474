export { FilmRoute as default } from '@/livetv/routes';
