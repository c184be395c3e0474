/*
 * Builds the web app, starts the sandbox beside it and serves the build on PORT or 4000, then
 * prints the addresses to open. The sandbox and the page server keep the process running until
 * Ctrl-C; a failed step or the sandbox's own exit ends it.
 */
import { start } from './lib/processes.mjs';
import { serveApp } from './lib/serve.mjs';
import { bin, buildApp, installPackages, root } from './lib/setup.mjs';

await installPackages();
const { ok, folder } = await buildApp('web');
if (!ok) process.exit(1);

const sandbox = start(bin('tsx'), ['sandbox/main.ts'], { cwd: root, stdio: ['ignore', 'ignore', 'inherit'] });
// A sandbox ended by a signal reports null as its code, which becomes 1 here.
sandbox.once('exit', (code) => process.exit(code ?? 1));
const { url } = await serveApp(folder, Number(process.env.PORT ?? 4000)).catch((error) => {
  console.error(error.code === 'EADDRINUSE' ? 'The port is taken: choose another with PORT.' : error.message);
  process.exit(1);
});

console.log(`
  Quorvane is ready.

    Phone or tablet   ${url}
    TV                ${url}/?device=tv
    TV, classic look  ${url}/?device=tv-classic

  On a TV the arrow keys are the remote, Enter selects and Escape goes back.

  Servers   Den   http://localhost:8096   admin / admin, family / family, guest without a password
            Barn  http://localhost:8097   admin / admin

  Live TV   Aerial  http://localhost:8098   aerial / aerial

  Extension   http://localhost:8100   in the settings, under Extensions

  Near each other   two windows of ${url}/?meadow=http://localhost:8099

  Ctrl-C ends it.
`);
