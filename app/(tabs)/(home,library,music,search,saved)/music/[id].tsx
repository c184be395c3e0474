export { MusicLibraryScreen as default } from '@/details/musicLibraryScreen';
