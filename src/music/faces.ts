import { phoneTabs, tvMenu } from '@/registry/faces';

const tab = { group: '(music)', href: '/music', label: 'Music', icon: 'music.note' } as const;
phoneTabs.register({ id: 'music', order: 30, useShown: () => tab });
tvMenu.register({ id: 'music', order: 40, useShown: () => tab });
