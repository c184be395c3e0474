export { TogetherPreview as default } from '@/togetherpages/preview';
