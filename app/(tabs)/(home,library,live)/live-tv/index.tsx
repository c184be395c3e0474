export { LiveTvRoute as default } from '@/livetv/routes';
