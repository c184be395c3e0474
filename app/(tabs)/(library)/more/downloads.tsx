export { DownloadsScreen as default } from '@/saved/downloadsScreen';
