export { TogetherLab as default } from '@/rooms/preview';
