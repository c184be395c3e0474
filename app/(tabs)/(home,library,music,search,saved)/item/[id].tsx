export { ItemScreen as default } from '@/details/itemScreen';
