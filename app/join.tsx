export { JoinRoute as default } from '@/rooms/joinRoute';
