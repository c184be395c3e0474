import { phoneTabs, tvMenu } from '@/registry/faces';

const tab = { group: '(home)', href: '/', label: 'Home', icon: 'house', selectedIcon: 'house.fill' } as const;
phoneTabs.register({ id: 'home', order: 10, useShown: () => tab });
tvMenu.register({ id: 'home', order: 10, useShown: () => tab });
