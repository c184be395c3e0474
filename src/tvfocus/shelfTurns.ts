// One shelf at a time has all the tiles around its focus mounted: passing through rows costs little.

/** Stands for a shelf; `index` is the tile that had the focus last. */
export type ShelfToken = { index: number };

/** The focus rests this long on a shelf it came to before that shelf has its turn (ms). */
const SWITCH_MS = 1100;

let active: ShelfToken | null = null;
let pending: ShelfToken | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;
const listeners = new Set<() => void>();

export const isActiveShelf = (shelf: ShelfToken) => shelf === active;

function cancelSwitch() {
  clearTimeout(timer);
  pending = null;
}

function activate(shelf: ShelfToken) {
  cancelSwitch();
  if (shelf === active) return;
  active = shelf;
  for (const listener of [...listeners]) listener();
}

/** The focus came to a tile. Moving along a shelf shows that it is meant; passing by doesn't. */
export function noteShelfFocus(shelf: ShelfToken, index: number): void {
  const moved = index !== shelf.index;
  shelf.index = index;
  if (shelf === active) return;
  if (moved) activate(shelf);
  else if (shelf !== pending) {
    cancelSwitch();
    pending = shelf;
    timer = setTimeout(() => activate(shelf), SWITCH_MS);
  }
}

export function followShelves(shelf: ShelfToken, onChange: () => void): () => void {
  listeners.add(onChange);
  return () => {
    listeners.delete(onChange);
    if (shelf === pending) cancelSwitch();
    if (shelf === active) active = null;
  };
}
