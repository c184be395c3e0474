import { parseArgs } from 'node:util';
import { startSandbox } from '../sandbox/start';
import { browserApp } from '../scripts/lib/browserApp';
import { FORMS, type Form } from '../tests/browser/forms';
import { takeJourney } from './journey';

// npm run monkey                                  500 steps on a phone and on a TV
// npm run monkey -- tv --seed 42 --steps 100      the same ones again, on a TV only

async function run(): Promise<boolean> {
  const { values, positionals } = parseArgs({
    allowPositionals: true,
    options: { seed: { type: 'string' }, steps: { type: 'string', default: '500' } },
  });
  const seed = values.seed ?? String(Date.now() % 1_000_000);
  const forms = (positionals.length ? positionals : ['phone', 'tv']) as Form[];
  const unknown = forms.filter((form) => !(form in FORMS));
  if (unknown.length)
    throw new Error(`No such form: ${unknown}. There are: ${Object.keys(FORMS).join(', ')}.`);

  let isWell = true;
  for (const form of forms) {
    const app = await browserApp();
    const barn = await startSandbox({ name: 'Barn' });
    const aerial = await startSandbox({ name: 'Aerial' });
    const timber = await startSandbox({ name: 'Timber' });
    const servers = { Den: app.serverUrl, Barn: barn.url };
    console.log(`\n${form}, seed ${seed}`);
    const { page, context } = await app.open(form);
    await page.addInitScript(
      (nearby) => sessionStorage.setItem('servers', nearby),
      Object.values(servers).join(),
    );
    const complaints = await takeJourney({
      page,
      form,
      servers,
      provider: aerial.url,
      extensions: timber.url,
      seed,
      length: Number(values.steps),
      tell: (line) => console.log(line),
    });
    console.log(complaints.length ? `\n${complaints.join('\n')}` : '\nAll well.');
    isWell &&= !complaints.length;
    await context.close();
    await Promise.all([app.close(), barn.close(), aerial.close(), timber.close()]);
  }
  return isWell;
}

run().then(
  (isWell) => process.exit(isWell ? 0 : 1),
  (failure) => {
    console.error(failure);
    process.exit(1);
  },
);
