// The server keeps whatever comes last, and of two requests the later one may arrive first.

const lanes = new Map<string, Promise<void>>();

/** Changes of the same thing go out one after the other, in the order of these calls. */
export function inTurn<T>(lane: string, change: () => Promise<T>, before = lanes.get(lane)): Promise<T> {
  const turn = before ? before.then(change) : change();
  const leave = () => {
    if (lanes.get(lane) === over) lanes.delete(lane);
  };
  const over: Promise<void> = turn.then(leave, leave);
  lanes.set(lane, over);
  return turn;
}

export const hasTurns = (lane: string): boolean => lanes.has(lane);

/** For a change that reaches into other lanes, as the mark of a whole series does. */
export const allTurns = async (): Promise<void> => {
  await Promise.all(lanes.values());
};
