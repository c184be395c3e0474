export { ServerScreen as default } from '@/signin/serverEntry';
