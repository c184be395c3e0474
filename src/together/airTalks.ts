import { parsed } from '@/basics/guards';
import type { Nearby } from '@/platform/nearby';
import type { Surroundings, TogetherEvents } from './native';

// Rooms in the air: over Bluetooth a host says first what it offers, and whoever answers wants to come in.

/** Whoever makes up more rooms doesn't get all of the phone. */
const MOST_TALKS = 16;

/** Each message is a JSON text within a line, whatever it holds; null for what a stranger made up. */
function textIn(line: string): string | null {
  const text = parsed(line);
  return typeof text === 'string' ? text : null;
}

type Tell = <Name extends keyof TogetherEvents>(name: Name, event: TogetherEvents[Name]) => void;
type Talk = { id: string; inbound: boolean; begun: boolean };

export function airTalks(nearby: Nearby, around: Pick<Surroundings, 'isAllowed' | 'mayUse'>, tell: Tell) {
  const talks = new Map<string, Talk>();
  let offer: string | null = null;
  const find = (id: string) => [...talks].find(([, talk]) => talk.id === id);
  const hangUp = (inbound: boolean) => {
    for (const talk of talks.values()) if (talk.inbound === inbound && !talk.begun) nearby.close(talk.id);
  };

  nearby.addListener('onBluetooth', ({ address, channel }) => {
    if (talks.has(address) || talks.size >= MOST_TALKS) return;
    talks.set(address, { id: nearby.connectByBluetooth(address, channel), inbound: false, begun: false });
  });
  const bleState = async () => {
    const state = nearby.bluetooth();
    return state === 'unsupported' || (await around.isAllowed('bluetooth')) ? state : 'unauthorized';
  };
  nearby.addListener('onBluetoothState', async () => tell('onBleState', { state: await bleState() }));

  return {
    // What links tell. False where it isn't of a talk in the air

    opened({ socketId: id, inbound }: TogetherEvents['onSocketOpen']): boolean {
      if (!id.startsWith('air')) return false;
      if (inbound) {
        talks.set(id, { id, inbound, begun: false });
        if (offer) nearby.send([id], JSON.stringify(offer));
      }
      return true;
    },
    heard({ socketId, text: line }: TogetherEvents['onFrame']): boolean {
      const [peerId, talk] = find(socketId) ?? [];
      if (!peerId || !talk) return false;
      const text = textIn(line);
      if (text === null) return true;
      if (!talk.inbound && !talk.begun) {
        tell('onBlePeer', { peerId, info: text });
        return true;
      }
      if (!talk.begun) tell('onBleConnected', { peerId });
      talk.begun = true;
      tell('onBleMessage', { peerId, text });
      return true;
    },
    closed(socketId: string): boolean {
      const [peerId, talk] = find(socketId) ?? [];
      if (!peerId || !talk) return false;
      talks.delete(peerId);
      if (talk.begun) tell('onBleDisconnected', { peerId });
      if (!talk.inbound) tell('onBlePeerLost', { peerId });
      return true;
    },

    controls: {
      bleState,
      async bleRequestPermission() {
        await around.mayUse('bluetooth');
        return bleState();
      },
      bleAdvertise(info: string) {
        offer = info;
        nearby.sayByBluetooth(true);
        for (const { id, inbound } of talks.values()) if (inbound) nearby.send([id], JSON.stringify(info));
      },
      bleStopAdvertising() {
        offer = null;
        nearby.sayByBluetooth(false);
        hangUp(true);
      },
      bleScan: () => nearby.hearByBluetooth(true),
      bleStopScan() {
        nearby.hearByBluetooth(false);
        hangUp(false);
      },
      bleSend(peerId: string, text: string) {
        const talk = talks.get(peerId);
        if (!talk) return tell('onBleDisconnected', { peerId });
        talk.begun = true;
        nearby.send([talk.id], JSON.stringify(text));
      },
      bleStopAll() {
        offer = null;
        nearby.sayByBluetooth(false);
        nearby.hearByBluetooth(false);
        for (const { id } of talks.values()) nearby.close(id);
      },
    },
  };
}
