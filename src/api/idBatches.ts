/** Servers take no address of more than 8 KB, which a little over 200 ids fill. */
const MOST_IDS = 180;

/** Ids that stand in the address of a request, spread over as many requests as they need. */
export const idBatches = (ids: readonly string[]): (readonly string[])[] =>
  Array.from({ length: Math.ceil(ids.length / MOST_IDS) }, (_, at) =>
    ids.slice(at * MOST_IDS, (at + 1) * MOST_IDS),
  );
