import type { QuorvaneDiscovery } from './nativeModules';
import { startParameter } from './web/startParameter';

// A browser can't search the network: it asks the servers that the start address names, else the sandbox's two.
const ADDRESSES = (startParameter('servers') ?? 'http://localhost:8096,http://localhost:8097').split(',');

/** Longer than a network's answers take: on a busy machine they do, and who isn't there refuses at once. */
const PATIENT_MS = 15_000;

async function ask(address: string) {
  const answer = await fetch(`${address}/System/Info/Public`, { signal: AbortSignal.timeout(PATIENT_MS) });
  const info = await answer.json();
  return { Id: info.Id, Name: info.ServerName, Address: address };
}

export const discovery: QuorvaneDiscovery | null = {
  udpSupported: true,
  async discover() {
    const answers = await Promise.allSettled(ADDRESSES.map(ask));
    return answers.flatMap((answer) => (answer.status === 'fulfilled' ? [answer.value] : []));
  },
  interfaces: () => [],
};
