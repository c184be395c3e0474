export { GalleryEntry as default } from '@/gallery/entry';
