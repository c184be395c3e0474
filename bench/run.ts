import type { Row } from './row';

// npm run bench measures all; `npm run bench -- data` the named ones. A new one is a file and a line here.
const benches: Record<string, () => Promise<Row[]>> = {
  startUp: async () => (await import('./startUp')).startUpBench(),
  focus: async () => (await import('./focus')).focusBench(),
  browse: async () => (await import('./browse')).browseBench(),
  details: async () => (await import('./details')).detailsBench(),
  playlists: async () => (await import('./playlists')).playlistsBench(),
  playback: async () => (await import('./playback')).playbackBench(),
  musicAndSearch: async () => (await import('./musicAndSearch')).musicAndSearchBench(),
  music: async () => (await import('./music')).musicBench(),
  queue: async () => (await import('./queue')).queueBench(),
  together: async () => (await import('./together')).togetherBench(),
  mix: async () => (await import('./data')).measured('mixWork.ts'),
  liveTv: async () => (await import('./liveTv')).liveTvBench(),
  liveTvScreens: async () => (await import('./liveTvScreens')).liveTvScreensBench(),
  downloads: async () => (await import('./downloads')).downloadsBench(),
  admin: async () => (await import('./data')).measured('adminWork.ts'),
  sync: async () => (await import('./sync')).syncBench(),
  extensions: async () => (await import('./data')).measured('extensionsWork.ts'),
  data: async () => (await import('./data')).dataBench(),
};

async function run(): Promise<void> {
  const asked = process.argv.slice(2);
  for (const name of asked.length ? asked : Object.keys(benches)) {
    const bench = benches[name];
    if (!bench) {
      console.error(`No such bench: ${name}. There are: ${Object.keys(benches).join(', ')}.`);
      process.exitCode = 2;
      continue;
    }
    console.log(`\n${name}`);
    for (const row of await bench())
      console.log(`  ${row.name.padEnd(44)}${`${row.value} ${row.unit}`.padStart(14)}   ${row.note ?? ''}`);
  }
}
run().then(
  () => process.exit(),
  (failure) => {
    console.error(failure);
    process.exit(1);
  },
);
