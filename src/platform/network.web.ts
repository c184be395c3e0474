import type { NetworkFacts } from './network';

export const knowsWifiName: boolean = false;

const facts = (): NetworkFacts => ({
  type: navigator.onLine === false ? 'none' : 'unknown',
  ssid: null,
  ipAddress: null,
  subnet: null,
});

export const readNetwork = async (): Promise<NetworkFacts> => facts();

export const networkType = async () => facts().type;

export function onNetworkChange(listener: (facts: NetworkFacts) => void): () => void {
  const tell = () => listener(facts());
  const first = setTimeout(tell);
  addEventListener('online', tell);
  addEventListener('offline', tell);
  return () => {
    clearTimeout(first);
    removeEventListener('online', tell);
    removeEventListener('offline', tell);
  };
}
