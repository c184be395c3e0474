import { encode } from 'uqr';

/** The dark runs of a row, from left to right. */
type Run = readonly [start: number, length: number];

/** A code as the fewest rectangles that draw it. `count`: its modules on a side. */
export function qrRuns(value: string): { count: number; rows: Run[][] } {
  const { size: count, data } = encode(value, { ecc: 'M', border: 0 });
  const rows = data.map((row) => {
    const runs: Run[] = [];
    let start = -1;
    for (let x = 0; x <= count; x++) {
      if (row[x] && start < 0) start = x;
      if (row[x] || start < 0) continue;
      runs.push([start, x - start]);
      start = -1;
    }
    return runs;
  });
  return { count, rows };
}
