import type { ReactElement } from 'react';
import type { IconName } from '@/ui/icon';
import { ActivitySection } from './sections/activity';
import { DashboardSection } from './sections/dashboard';
import { DevicesSection } from './sections/devices';
import { LibrariesSection } from './sections/libraries';
import { LogsSection, LogsSplit } from './sections/logs';
import { SessionsSection } from './sections/sessions';
import { TasksSection } from './sections/tasks';
import { UsersSection } from './sections/users';
import type { AdminTarget } from './useAdminAccess';

export type AdminSection = {
  key: string;
  label: string;
  icon: IconName;
  /** `alone` on a page of its own, where a wide screen has room for a second column. */
  draw(target: AdminTarget, alone: boolean): ReactElement;
  /** On a wide screen its page is this, with columns that scroll by themselves. */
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
    draw: (target, alone) => <UsersSection target={target} alone={alone} />,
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
