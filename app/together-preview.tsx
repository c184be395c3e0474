export { TogetherPreview as default } from '@/rooms/preview';
