export { UnknownPage as default } from '@/shell/unknownPage';
