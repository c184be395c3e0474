/** Writes the blurhashes of all seeded pictures anew: npx tsx sandbox/art/makeBlurhashes.ts */
import { writeFileSync } from 'node:fs';
import { ServerState } from '../jellyfin/state';
import { BLURHASH_FILE, blurhashKey, drawBlurhash } from './blurhash';

const hashes: Record<string, string> = {};
const { library } = new ServerState({ name: 'Den', size: 'large', installation: '' });
// Pictures that share a key are drawn once, for the first item that has it.
for (const { art } of library.items.values())
  for (const type of art?.has ?? []) if (art) hashes[blurhashKey(art, type)] ??= drawBlurhash(art, type);
// Sorted keys keep the file independent of the library's order, and the replacement puts each
// entry on a line of its own.
writeFileSync(
  BLURHASH_FILE,
  `${JSON.stringify(hashes, Object.keys(hashes).sort(), 0).replaceAll('","', '",\n"')}\n`,
);
console.log(`${Object.keys(hashes).length} blurhashes`);
