export { FilmCategoryRoute as default } from '@/livetv/routes';
