// The server keeps whatever comes last, and of two requests the later one may arrive first.

const lanes = new Map<unknown, Promise<void>>();

/** Changes of the same thing go out one after the other, in the order of these calls. */
export function inTurn<T>(lane: unknown, change: () => Promise<T>, before = lanes.get(lane)): Promise<T> {
  const turn = before ? before.then(change) : change();
  const over = turn.then(
    () => {},
    () => {},
  );
  lanes.set(lane, over);
  void over.then(() => lanes.get(lane) === over && lanes.delete(lane));
  return turn;
}

/** For a change that reaches into other lanes, as the mark of a whole series does. */
export const allTurns = async (): Promise<void> => {
  await Promise.all(lanes.values());
};
