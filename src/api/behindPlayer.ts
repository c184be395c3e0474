// While the player goes to another title, drawing the screens behind it anew would hold that up.

let waiting: (() => void)[] | null = null;

export function holdScreensBehind(): void {
  waiting ??= [];
}

export function freeScreensBehind(): void {
  const due = waiting ?? [];
  waiting = null;
  for (const draw of due) draw();
}

/** For what playing changes on them: at once, or as soon as they are free. */
export function drawBehind(draw: () => void): void {
  if (waiting) waiting.push(draw);
  else draw();
}
