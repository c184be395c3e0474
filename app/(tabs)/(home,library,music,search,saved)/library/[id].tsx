export { LibraryGridScreen as default } from '@/library/gridScreen';
