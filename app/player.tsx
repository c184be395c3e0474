export { PlayerRoute as default } from '@/player/route';
