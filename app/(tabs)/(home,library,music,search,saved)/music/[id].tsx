export { MusicLibraryScreen as default } from '@/music/libraryScreen';
