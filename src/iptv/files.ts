import { filesSupported, readText, remove, writeText } from '@/platform/files';
import { placeOf } from './store';

const pathOf = (id: string, name = '') => `iptv/${placeOf(id)}/${name}`;

/** Writing and removing go one after the other for each provider: what was removed doesn't come back. */
const turns = new Map<string, Promise<void>>();
function inTurn(id: string, work: () => Promise<void>): Promise<void> {
  const place = placeOf(id);
  const turn = (turns.get(place) ?? Promise.resolve()).then(work);
  const settled = turn.catch(() => {});
  turns.set(place, settled);
  void settled.then(() => {
    if (turns.get(place) === settled) turns.delete(place);
  });
  return turn;
}

/** The lists and guides of each provider, in a folder of its own. */
export const iptvFiles = {
  /** Do they outlive the app's run? */
  persistent: (): boolean => filesSupported(),
  /** Null when there is none. */
  read: (id: string, name: string): Promise<string | null> => readText(pathOf(id, name)).catch(() => null),
  write(id: string, name: string, text: string): Promise<void> {
    const path = pathOf(id, name);
    return inTurn(id, () => writeText(path, text));
  },
  /** One file, or all that is there. Never fails. */
  remove(id: string, name?: string): Promise<void> {
    const path = pathOf(id, name);
    return inTurn(id, () => remove(path).catch(() => {}));
  },
};
