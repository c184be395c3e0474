import { isTV } from '@/theme/flags';
import { PhoneTabsLayout } from './phoneTabs';
import { TvTabsLayout } from './tvTabs';

export const TabsLayout = isTV ? TvTabsLayout : PhoneTabsLayout;
