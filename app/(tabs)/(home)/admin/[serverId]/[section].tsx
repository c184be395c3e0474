export { AdminSectionScreen as default } from '@/admin/sectionScreen';
