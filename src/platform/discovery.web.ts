import type { QuorvaneDiscovery } from './nativeModules';
import { startParameter } from './web/startParameter';

// A browser can't search the network: it asks the servers that the start address names, else the sandbox's two.
const ADDRESSES = (startParameter('servers') ?? 'http://localhost:8096,http://localhost:8097').split(',');

async function ask(address: string, waitMs: number) {
  const answer = await fetch(`${address}/System/Info/Public`, { signal: AbortSignal.timeout(waitMs) });
  const info = await answer.json();
  return { Id: info.Id, Name: info.ServerName, Address: address };
}

export const discovery: QuorvaneDiscovery | null = {
  udpSupported: true,
  async discover(waitMs) {
    const answers = await Promise.allSettled(ADDRESSES.map((address) => ask(address, waitMs)));
    return answers.flatMap((answer) => (answer.status === 'fulfilled' ? [answer.value] : []));
  },
  interfaces: () => [],
};
