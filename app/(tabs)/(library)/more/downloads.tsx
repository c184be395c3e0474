export { DownloadsScreen as default } from '@/downloadpages/downloadsScreen';
