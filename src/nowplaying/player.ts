export { audioSession } from '@/audio/session';
export { NowPlayingScreen } from './nowPlayingScreen';
export { TvNowPlaying } from './tvNowPlaying';
