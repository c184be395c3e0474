export { SignInLayout as default } from '@/signin/layouts';
