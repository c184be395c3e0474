export { DownloadsBenchEntry as default } from '@/gallery/downloadsEntry';
