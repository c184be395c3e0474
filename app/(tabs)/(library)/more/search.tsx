export { SearchScreen as default } from '@/search/searchScreen';
