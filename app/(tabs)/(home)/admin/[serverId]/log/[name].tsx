export { AdminLogScreen as default } from '@/admin/logs/viewer';
