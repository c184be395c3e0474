import type { Page } from '@playwright/test';
import { chance } from '../sandbox/seed/random';
import { type Form, startAddress } from '../tests/browser/forms';
import { addFault, Monkey } from './monkey';
import { type Step, steps } from './steps';
import { anyTrouble } from './troubles';

const REST_EVERY = 20;

export type Journey = {
  page: Page;
  form: Form;
  /** Addresses of the servers, by name; the page finds them nearby. */
  servers: Record<'Den' | 'Barn', string>;
  /** The address of an IPTV provider. */
  provider: string;
  /** The address of a server of extensions. */
  extensions: string;
  /** The same seed takes the same steps, with the same troubles on the way. */
  seed: string;
  length: number;
  tell?(line: string): void;
};

/** Each step as often as it weighs. */
const CHOICES: readonly Step[] = steps.flatMap((step) => Array(step.weight).fill(step));

/** Takes random steps with random troubles on the way to the servers. Gives what went wrong. */
export async function takeJourney({
  page,
  form,
  servers,
  provider,
  extensions,
  seed,
  length,
  tell = () => {},
}: Journey): Promise<string[]> {
  const monkey = new Monkey(page, form, tell);
  const addresses = [...Object.values(servers), provider, extensions];
  const heal = () =>
    Promise.all(addresses.map((url) => fetch(`${url}/sandbox/faults`, { method: 'DELETE' })));

  await page.goto(startAddress(form));
  await monkey.signIn('Den', 'family');
  for (const [server, user] of [
    ['Barn', 'admin'],
    ['Den', 'admin'],
  ] as const) {
    await page.goto(startAddress(form, '/add-account'));
    await monkey.signIn(server, user);
  }
  await monkey.addProvider(provider);
  await monkey.addExtension(extensions);

  for (let at = 1; at <= length; at++) {
    // Each step has its own luck: however long the one before took, the next is the same.
    const luck = chance(`${seed}/${at}`);
    monkey.luck = luck;
    const weather = luck.next();
    if (weather < 0.15) {
      const { name, fault } = anyTrouble(luck);
      tell(`     ${name}`);
      await addFault(luck.pick(addresses), fault);
    } else if (weather > 0.8) await heal();

    const step = luck.pick(CHOICES);
    const before = monkey.complaints.length;
    // What isn't there in time can't be pressed: that is no fault by itself.
    await step.take(monkey).catch(() => {});
    if (at % REST_EVERY === 0 || at === length) {
      await heal();
      await monkey.rest();
    }
    tell(`${String(at).padStart(4)} ${step.name}`);
    for (const complaint of monkey.complaints.slice(before)) tell(`!!!! ${complaint}`);
  }
  await monkey.open('/downloads');
  // Whatever failed waits for its next try, or for a press.
  await monkey.press('Resume all');
  await monkey.checkPromises();
  return monkey.complaints;
}
