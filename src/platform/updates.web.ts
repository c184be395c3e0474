import type { OtaFacts } from './updates';
import { startParameter } from './web/startParameter';

/** In the start address: the sandbox's server of releases, which then has scripts, too. */
const scripts = startParameter('scripts');

export const readOta = (): OtaFacts => ({
  enabled: scripts !== null,
  embedded: true,
  updateId: null,
  createdAt: null,
  runtimeVersion: null,
});

export async function findScript(): Promise<unknown> {
  const answer = await fetch(`${scripts}/script`);
  if (!answer.ok) throw new Error(`The update server answered ${answer.status}.`);
  return answer.json();
}

export const fetchScript = async (): Promise<boolean> => (await fetch(`${scripts}/script.js`)).ok;

export async function reloadApp(): Promise<void> {
  location.reload();
}
