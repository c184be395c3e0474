export { PlayerBenchEntry as default } from '@/gallery/playerEntry';
