import { writeJson } from '@/accounts/stores';

/** On a device without room a choice lasts for this run; it must not stop the app. */
export function keep(key: string, value: unknown): void {
  try {
    writeJson(key, value);
  } catch {}
}
