import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join, normalize, sep } from 'node:path';
import { root } from './lib/setup.mjs';

// The map in CONTRIBUTING.md lists the floors. Imports between folders go down it or sideways, never in a circle, and
// begin with `@/`.
// Nobody but `accounts` reads the accounts' keys: all others hand them to its gatekeeper.
// What a feature's `faces` import loads when it's wanted, not as they register it.

const bareNames = (text) =>
  [...text.matchAll(/\b(?:component|start|useShown): (\w+)(?=,| \})/g)]
    .map(([, name]) => name)
    .filter((name) => new RegExp(`^import [^;]*(?<!type )\\b${name}\\b`, 'm').test(text));
const readsKeys = (text) => text.replace(/^import type [^;]*;/gm, '').includes("'@/accounts/keys'");

const floors = new Map();
let floor = 0;
for (const row of readFileSync(join(root, 'CONTRIBUTING.md'), 'utf8').matchAll(/^\|(.*?)\|(.*?)\|.*\|$/gm)) {
  if (row[1].trim()) floor += 1;
  for (const [, folder] of row[2].matchAll(/`(\w+)`/g)) floors.set(folder, floor);
}

const faults = new Set();
for (const folder of floors.keys())
  if (!existsSync(join(root, 'src', folder)))
    faults.add(`CONTRIBUTING.md lists src/${folder}, which is gone.`);
/** For each folder the others of its floor that it needs, and a file that does. */
const needs = new Map([...floors.keys()].map((folder) => [folder, new Map()]));
for (const file of readdirSync(join(root, 'src'), { recursive: true })) {
  const [folder, inside] = file.split(sep);
  if (!inside || !/\.tsx?$/.test(file)) continue;
  if (!floors.has(folder)) faults.add(`src/${folder} isn't on the map in CONTRIBUTING.md.`);
  const text = readFileSync(join(root, 'src', file), 'utf8');
  if (readsKeys(text) && !/\.test\.tsx?$/.test(file))
    faults.add(`src/${file} reads keys: ask src/accounts/gatekeeper.ts.`);
  if (/^faces\.tsx?$/.test(inside))
    for (const name of bareNames(text))
      faults.add(`src/${file} registers ${name}, which loads it as the app starts: wrap it in a function.`);
  for (const [, path] of text.matchAll(/\b(?:from|import|require)\b[\s(]*'([@.][^']*)'/g)) {
    const [, other] = /^@\/(\w+)\//.exec(path) ?? [];
    if (other && floors.get(other) < floors.get(folder))
      faults.add(`src/${file} imports ${path}: ${other} stands above ${folder}.`);
    if (other !== folder && floors.get(other) === floors.get(folder) && !/\.test\.tsx?$/.test(file))
      needs.get(folder)?.set(other, file);
    const target = path.startsWith('.') && normalize(join(dirname(file), path)).split(sep);
    if (target && target[0] !== folder && target[0] !== '..')
      faults.add(`src/${file} imports ${path}: between folders imports begin with @/.`);
  }
}

const leads = (from, to, passed = new Set()) =>
  from === to ||
  (!passed.has(from) && [...(needs.get(from)?.keys() ?? [])].some((it) => leads(it, to, passed.add(from))));
for (const [folder, others] of needs)
  for (const [other, file] of others)
    if (leads(other, folder))
      faults.add(`src/${file} needs ${other}, which leads back to ${folder}: imports go in a circle.`);

for (const fault of faults) console.error(fault);
process.exitCode = faults.size ? 1 : 0;
