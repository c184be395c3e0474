import { homeButtons, phoneTabs, tvMenu } from '@/registry/faces';
import { LibraryHeaderButton } from './headerButton';

const tab = {
  group: '(library)',
  href: '/libraries',
  label: 'Library',
  icon: 'square.stack',
  selectedIcon: 'square.stack.fill',
} as const;
phoneTabs.register({ id: 'library', order: 20, useShown: () => tab });
tvMenu.register({ id: 'library', order: 30, useShown: () => tab });
homeButtons.register({ id: 'library', order: 10, component: () => <LibraryHeaderButton /> });
