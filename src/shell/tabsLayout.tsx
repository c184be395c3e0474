import { isTV } from '@/theme/flags';
import { PhoneTabsLayout } from './phoneTabs';

export const TabsLayout = isTV ? PhoneTabsLayout : PhoneTabsLayout;
