export { TogetherLab as default } from '@/togetherpages/preview';
