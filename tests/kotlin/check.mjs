// Compiles the app's own Kotlin with the compiler that is named, and runs what needs no Android: Tries.kt. No Android SDK is
// needed: the texts beside this script hold the names that the code uses of Android and of the libraries. A new call needs a
// new line there, with @Nullable where Android's documentation has it.
import { spawnSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

const here = import.meta.dirname;
const [sources, packages] = ['modules', 'node_modules'];
const compiler = process.argv[2];

const blocksOf = (file) => readFileSync(join(here, file), 'utf8').trim().split(/\n\n/);
const folder = mkdtempSync(join(tmpdir(), 'kotlin-'));
function write(path, text) {
  mkdirSync(dirname(join(folder, path)), { recursive: true });
  writeFileSync(join(folder, path), text);
}
for (const block of ['android.txt', 'media3.txt'].flatMap(blocksOf)) {
  const [, name] = block.match(/^package (.*);/);
  const [, type] = block.match(/^public .*?(?:class|interface) (\w+)/m);
  write(
    `${name.replaceAll('.', '/')}/${type}.java`,
    block.replace('\n', '\nimport android.annotation.Nullable;\n'),
  );
}

// A stand-in proves nothing once its library has changed: each of its functions must still be there as it is here.
const bare = (code) => code.replace(/\/\*[\s\S]*?\*\/|\/\/.*|\bpublic |@\w+(\("\w+"\))? |\s|,(?=\s*\))/g, '');
const gone = [];
for (const [place, block] of blocksOf('libraries.txt').entries()) {
  write(`${place}.kt`, block);
  const origin = block.match(/^\/\/ (.*)/)[1];
  if (!origin.endsWith('.kt')) continue;
  const library = existsSync(join(packages, origin))
    ? bare(readFileSync(join(packages, origin), 'utf8'))
    : '';
  for (const [line] of block.matchAll(/^.*\bfun .*$/gm))
    if (!library.includes(bare(line.replace(/ (=|\{) (TODO|apply|getValue).*$/, ''))))
      gone.push(`${origin}: ${line.trim()}`);
}

const kotlin = readdirSync(sources, { recursive: true }).filter((path) => path.endsWith('.kt'));
const files = [folder, join(here, 'Tries.kt'), ...kotlin.map((path) => join(sources, path))];
const program = join(folder, 'out.jar');
// A device's build compiles with React Native's own version, which may be older than the compiler here.
const versions = readFileSync(join(packages, 'react-native/gradle/libs.versions.toml'), 'utf8');
const [, language] = versions.match(/^kotlin = "(\d+\.\d+)/m);
const options = ['-nowarn', '-Xsuppress-version-warnings', '-language-version', language, '-include-runtime'];
const runs = (...command) => spawnSync(command[0], command.slice(1), { stdio: 'inherit' }).status === 0;
const fits = runs(compiler, ...options, '-d', program, ...files) && !gone.length;
for (const line of gone) console.error(`The library no longer has this: ${line}`);
console.log(`${kotlin.length} Kotlin files ${fits ? 'compile' : 'do not compile'}.`);
const works = fits && runs('java', '-cp', program, 'tries.TriesKt');
rmSync(folder, { recursive: true });
process.exit(works ? 0 : 1);
