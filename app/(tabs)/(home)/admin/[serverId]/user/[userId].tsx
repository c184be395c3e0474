export { AdminUserScreen as default } from '@/admin/users/editor';
