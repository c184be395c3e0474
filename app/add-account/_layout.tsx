export { AddAccountLayout as default } from '@/signin/layouts';
