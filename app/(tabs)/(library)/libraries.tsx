export { LibraryScreen as default } from '@/library/libraryScreen';
