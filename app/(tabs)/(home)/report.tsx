export { ReportScreen as default } from '@/preferences/reportScreen';
