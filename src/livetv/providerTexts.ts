import type { IptvProvider } from '@/iptv/records';
import { counted } from '@/ui/format';

const MINUTE = 60_000;

export const sharedLabel = (name: string): string => `Shared by ${name}`;

function loadedText(refreshedAt: number | null, now: number): string {
  if (!refreshedAt) return 'not loaded yet';
  const minutes = Math.round((now - refreshedAt) / MINUTE);
  if (minutes < 1) return 'loaded just now';
  if (minutes < 60) return `loaded ${minutes} min ago`;
  const hours = Math.round(minutes / 60);
  return hours < 48 ? `loaded ${hours} h ago` : `loaded ${Math.round(hours / 24)} days ago`;
}

type Described = Pick<IptvProvider, 'kind' | 'sharedBy' | 'channelCount' | 'refreshedAt'>;

/** A provider in one line. */
export function describeProvider(
  { kind, sharedBy, channelCount, refreshedAt }: Described,
  now: number,
): string {
  return [
    sharedBy ? sharedLabel(sharedBy.name) : kind === 'm3u' ? 'M3U' : 'Xtream',
    counted(channelCount, 'channel'),
    loadedText(refreshedAt, now),
  ].join(' · ');
}
