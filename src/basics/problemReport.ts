import type { DiagEntry } from './diag';

export type ReportMeta = {
  now: number;
  appVersion: string;
  updateId: string | null;
  runtimeVersion: string | null;
  platform: string;
  osVersion: string | number;
  lite: boolean;
};

const pad = (n: number, digits = 2) => String(n).padStart(digits, '0');

const clockTime = (at: Date) =>
  `${pad(at.getHours())}:${pad(at.getMinutes())}:${pad(at.getSeconds())}.${pad(at.getMilliseconds(), 3)}`;

/** The device's offset from UTC at that time: "+02:00". */
function zoneOffset(t: number): string {
  const minutes = -new Date(t).getTimezoneOffset();
  const size = Math.abs(minutes);
  return `${minutes < 0 ? '-' : '+'}${pad(Math.floor(size / 60))}:${pad(size % 60)}`;
}

export const formatEntry = ({ t, area, event, data }: DiagEntry): string =>
  [
    clockTime(new Date(t)),
    area,
    event,
    ...Object.entries(data ?? {}).map(([name, value]) => `${name}=${value}`),
  ].join(' ');

/** What the user sends when something went wrong. */
export function buildReport(meta: ReportMeta, text: string, entries: DiagEntry[]): string {
  const at = new Date(meta.now);
  const date = `${at.getFullYear()}-${pad(at.getMonth() + 1)}-${pad(at.getDate())}`;
  return [
    'Quorvane problem report',
    `App version: ${meta.appVersion}`,
    `Update: ${meta.updateId ?? 'none (build code)'}`,
    `Runtime version: ${meta.runtimeVersion ?? 'unknown'}`,
    `Platform: ${meta.platform} ${meta.osVersion}`,
    `Lite mode: ${meta.lite ? 'on' : 'off'}`,
    `Time: ${date} ${clockTime(at)} ${zoneOffset(meta.now)}`,
    '',
    'What went wrong:',
    text.trim() || '(no text)',
    '',
    `Player log (${entries.length} entries, oldest first):`,
    ...entries.map(formatEntry),
    '',
  ].join('\n');
}
