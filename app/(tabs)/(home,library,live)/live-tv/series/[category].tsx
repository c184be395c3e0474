export { SeriesCategoryRoute as default } from '@/livetv/routes';
