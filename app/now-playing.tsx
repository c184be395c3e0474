export { NowPlayingRoute as default } from '@/nowplaying/route';
