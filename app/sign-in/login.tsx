export { LoginScreen as default } from '@/signin/loginScreen';
