export { SeriesRoute as default } from '@/livetv/routes';
