import { addressNetwork } from '@/accounts/addresses';
import type { ServerConnection } from '@/net/connection';
import type { TogetherState } from '@/together/port';
import type { IconName } from '@/ui/icon';

// The texts of the profile menu.

export type MenuRowId =
  'invite' | 'together' | 'remote' | 'downloads' | 'admin' | 'extensions' | 'settings' | 'signout';

export type MenuRow = {
  id: MenuRowId;
  label: string;
  icon: IconName;
  detail: string | null;
  destructive: boolean;
};

/** In bytes; the whole isn't always known. */
export type ActiveDownload = { done: number; total?: number };

export type MenuFacts = {
  /** Null while nobody knows. */
  admin: boolean | null;
  pendingInvites: number | null;
  together: boolean;
  /** Null outside a session, 0 when nobody knows how many there are. */
  roomPeople: number | null;
  remote: boolean;
  downloads: boolean;
  downloadCount: number;
  active: readonly ActiveDownload[];
};

export function downloadsDetail(completed: number, active: readonly ActiveDownload[]): string | null {
  if (!active.length) return completed > 0 ? String(completed) : null;
  const several = `${active.length} downloading`;
  if (active.some(({ total }) => !total)) return several;
  const sum = (pick: (it: ActiveDownload) => number) => active.reduce((all, it) => all + pick(it), 0);
  const percent = Math.min(100, Math.floor((sum((it) => it.done) / sum((it) => it.total ?? 0)) * 100));
  return active.length === 1 ? `${percent}%` : `${several} · ${percent}%`;
}

function togetherDetail(people: number | null): string | null {
  if (people === null) return null;
  if (people === 0) return 'In a session';
  return `In a session · ${people} ${people === 1 ? 'person' : 'people'}`;
}

export function menuRows(facts: MenuFacts): MenuRow[] {
  const row = (id: MenuRowId, icon: IconName, label: string, detail: string | null = null): MenuRow => ({
    id,
    icon,
    label,
    detail,
    destructive: id === 'signout',
  });
  const { admin, pendingInvites, active, downloadCount } = facts;
  return [
    admin &&
      row(
        'invite',
        'person.badge.plus',
        'Invite someone',
        pendingInvites ? `${pendingInvites} pending` : null,
      ),
    facts.together && row('together', 'person.2', 'Together', togetherDetail(facts.roomPeople)),
    facts.remote && row('remote', 'iphone', 'Control a device'),
    facts.downloads &&
      row('downloads', 'arrow.down.circle', 'Downloads', downloadsDetail(downloadCount, active)),
    admin && row('admin', 'checkmark.shield', 'Admin panel'),
    row('extensions', 'square.grid.2x2', 'Extensions'),
    row('settings', 'gearshape', 'Settings'),
    row('signout', 'rectangle.portrait.and.arrow.right', 'Sign out'),
  ].filter((it) => !!it);
}

export type ConnectionPlace = { text: string; tone: 'ok' | 'warning' | 'muted' };

/** Where the server is reached. */
export function connectionPlace(connection: ServerConnection | null): ConnectionPlace {
  if (!connection || connection.status === 'unknown')
    return { text: connection?.checking ? 'Checking' : 'Not checked yet', tone: 'muted' };
  const { status, url, kind } = connection;
  if (status === 'unreachable') return { text: 'Not connected', tone: 'warning' };
  if (url && addressNetwork(url) === 'tailscale') return { text: 'Tailscale', tone: 'ok' };
  return { text: kind === 'internal' ? 'Home network' : 'Internet', tone: 'ok' };
}

/** How many take part in the shared session: null outside one, 0 when nobody knows. */
export function roomPeople({ mode, phase, members, syncplay }: TogetherState): number | null {
  if (syncplay.group) return syncplay.group.people ?? 0;
  if (mode !== 'nearby') return null;
  switch (phase.name) {
    case 'hosting':
      return members.length + 1;
    case 'joined':
      return members.length + 2;
    case 'requesting':
    case 'syncing':
    case 'reconnecting':
      return 0;
    default:
      return null;
  }
}
