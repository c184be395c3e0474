export { AdminHomeScreen as default } from '@/admin/homeScreen';
