export { RemoteRoute as default } from '@/remotepages/route';
