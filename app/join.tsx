export { JoinRoute as default } from '@/togetherpages/joinRoute';
