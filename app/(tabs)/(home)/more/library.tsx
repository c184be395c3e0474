export { NotHereYet as default } from '@/shell/notHereYet';
