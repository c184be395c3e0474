import { phoneTabs, tvMenu } from '@/registry/faces';

const tab = { group: '(search)', href: '/search', label: 'Search', icon: 'magnifyingglass' } as const;
phoneTabs.register({ id: 'search', order: 70, useShown: () => tab });
tvMenu.register({ id: 'search', order: 20, useShown: () => tab });
