import NetInfo, { type NetInfoState } from '@react-native-community/netinfo';

export type NetworkType = 'wifi' | 'cellular' | 'ethernet' | 'vpn' | 'none' | 'unknown' | 'other';
export type NetworkFacts = {
  type: NetworkType;
  ssid: string | null;
  /** The device's own IPv4 address and its dotted mask, where the network tells them. */
  ipAddress: string | null;
  subnet: string | null;
};

/** Can this platform name the Wi-Fi it is on? */
export const knowsWifiName: boolean = true;

const TYPES: string[] = ['wifi', 'cellular', 'ethernet', 'vpn', 'none', 'unknown'] satisfies NetworkType[];
const text = (value: unknown) => (typeof value === 'string' && value ? value : null);

function factsOf(state: NetInfoState): NetworkFacts {
  const details = (state.details ?? {}) as Record<string, unknown>;
  return {
    type: TYPES.includes(state.type) ? (state.type as NetworkType) : 'other',
    ssid: text(details.ssid),
    ipAddress: text(details.ipAddress),
    subnet: text(details.subnet),
  };
}

let configured = false;
function source() {
  if (!configured) NetInfo.configure({ shouldFetchWiFiSSID: true });
  configured = true;
  return NetInfo;
}

/** Asked by its type, the network is read anew: another Wi-Fi, or a permission given since, is no change to be told. */
export async function readNetwork(): Promise<NetworkFacts> {
  const state = await source().fetch();
  return factsOf(state.type === 'wifi' ? await source().fetch(state.type) : state);
}

/** As the device told it last, which takes no time. */
export const networkType = async (): Promise<NetworkType> => factsOf(await source().fetch()).type;

/** Told of every change, and once soon after subscribing: never before this has returned. */
export const onNetworkChange = (listener: (facts: NetworkFacts) => void): (() => void) =>
  source().addEventListener((state) => queueMicrotask(() => listener(factsOf(state))));
