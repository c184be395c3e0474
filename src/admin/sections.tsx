import type { ReactElement } from 'react';
import type { IconName } from '@/ui/icon';
import { ActivitySection } from './sections/activity';
import { DashboardSection } from './sections/dashboard';
import { DevicesSection } from './sections/devices';
import { LibrariesSection } from './sections/libraries';
import { LogsSection, LogsSplit } from './sections/logs';
import { SessionsSection } from './sections/sessions';
import { TasksSection } from './sections/tasks';
import { UsersSection, UsersSplit } from './sections/users';
import type { AdminTarget } from './useAdminAccess';

export type AdminSection = {
  key: string;
  label: string;
  icon: IconName;
  draw(target: AdminTarget): ReactElement;
  /** Its own page on a wide screen, where two parts of it stand side by side. */
  drawWide?(target: AdminTarget): ReactElement;
};

/** All that a server's administration offers, in order. The first one also heads the start page. */
export const ADMIN_SECTIONS: readonly AdminSection[] = [
  {
    key: 'dashboard',
    label: 'Dashboard',
    icon: 'square.grid.2x2',
    draw: (target) => <DashboardSection target={target} />,
  },
  {
    key: 'sessions',
    label: 'Now playing',
    icon: 'play.rectangle',
    draw: (target) => <SessionsSection target={target} />,
  },
  {
    key: 'users',
    label: 'Users',
    icon: 'person.2',
    draw: (target) => <UsersSection target={target} />,
    drawWide: (target) => <UsersSplit target={target} />,
  },
  {
    key: 'libraries',
    label: 'Libraries',
    icon: 'square.stack',
    draw: (target) => <LibrariesSection target={target} />,
  },
  {
    key: 'tasks',
    label: 'Scheduled tasks',
    icon: 'calendar.badge.clock',
    draw: (target) => <TasksSection target={target} />,
  },
  {
    key: 'activity',
    label: 'Activity',
    icon: 'clock.arrow.circlepath',
    draw: (target) => <ActivitySection target={target} />,
  },
  {
    key: 'devices',
    label: 'Devices',
    icon: 'iphone',
    draw: (target) => <DevicesSection target={target} />,
  },
  {
    key: 'logs',
    label: 'Logs',
    icon: 'doc.text',
    draw: (target) => <LogsSection target={target} />,
    drawWide: (target) => <LogsSplit target={target} />,
  },
];
