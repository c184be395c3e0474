export { TogetherBenchEntry as default } from '@/gallery/togetherEntry';
