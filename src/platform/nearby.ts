import { requireOptionalNativeModule } from 'expo';
import { discovery } from './discovery';
import type { NetworkInterface } from './nativeModules';

// What devices that watch together need of the device: lines of text to each other, files for their players, and being
// found. src/together/native.ts makes of it what the rooms ask for.

export type Room = { service: string; port: number; text: Record<string, string> };

export type NearbyEvents = {
  onSocketOpen: (it: { socketId: string; inbound: boolean }) => void;
  /** `receivedAt` in the time of `now`, taken before it waited for JavaScript. */
  onFrame: (it: { socketId: string; text: string; receivedAt: number }) => void;
  /** "unreachable", "lost", "slow" (it took nothing any more) or "closed" (by this device). */
  onSocketClosed: (it: { socketId: string; reason: string }) => void;
  /** A room on a common network, this device's own too, each time that something of it is heard. */
  onRoom: (it: Room & { host: string }) => void;
  onRoomLost: (it: { service: string }) => void;
  onHotspot: (it: { state: string }) => void;
  /** A room in the air, several times a second. */
  onBluetooth: (it: { address: string; channel: number }) => void;
  /** It was switched on or off: ask `bluetooth`. */
  onBluetoothState: () => void;
};

export type Nearby = {
  /** Milliseconds that never jump and go on in sleep. Compare them with nothing but each other. */
  now(): number;
  /** The port that takes the others' links and their players' requests. */
  listen(): number;
  stopListening(): void;
  /** Each gives the link's id at once. Those of Bluetooth begin with "air". */
  connect(host: string, port: number): string;
  connectByBluetooth(address: string, channel: number): string;
  send(ids: string[], line: string): void;
  sendPong(id: string, ping: number, t0: number, t1: number): void;
  close(id: string): void;

  share(path: string, uri: string, type: string): void;
  /** Bytes a second as the file plays. */
  setPace(path: string, pace: number): void;
  unshareAll(): void;
  /** The address at which this device's player finds that device's files. */
  wayTo(host: string, port: number): string;

  /** Offers a room to the networks around, or changes its text. No other may have its name. */
  say(service: string, port: number, text: Record<string, string>): void;
  withdraw(): void;
  browse(on: boolean): void;
  /** "on", "off" or "unsupported". */
  bluetooth(): string;
  sayByBluetooth(on: boolean): void;
  hearByBluetooth(on: boolean): void;

  canMakeWifi: boolean;
  makeWifi(): Promise<{ ssid: string | null; password: string }>;
  endWifi(): void;
  canJoinWifi: boolean;
  joinWifi(ssid: string, password: string): Promise<void>;
  leaveWifi(): void;

  stopAll(): void;
  addListener<Name extends keyof NearbyEvents>(name: Name, listener: NearbyEvents[Name]): { remove(): void };
};

export const nearby: Nearby | null = requireOptionalNativeModule<Nearby>('QuorvaneTogether');

/** Where others reach this device, on each network that it is on. */
export const ownAddresses = (): NetworkInterface[] => discovery?.interfaces() ?? [];
