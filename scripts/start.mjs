import { start } from './lib/processes.mjs';
import { bin, installPackages, root } from './lib/setup.mjs';

// Development: the app with fast reload on port 4000, and the sandbox, which starts anew when its code changes.
await installPackages();
const port = process.env.PORT ?? '4000';
const sandbox = start(bin('tsx'), ['watch', '--clear-screen=false', 'sandbox/main.ts'], { cwd: root });
const app = start(bin('expo'), ['start', '--port', port], { cwd: root, env: { BROWSER: 'none' } });
for (const child of [sandbox, app]) child.once('exit', (code) => process.exit(code ?? 1));
