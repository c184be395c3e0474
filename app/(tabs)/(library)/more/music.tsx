export { MusicScreen as default } from '@/music/musicScreen';
