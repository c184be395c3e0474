import type { GeneralCommandType } from '@jellyfin/sdk/lib/generated-client/models';
import type { Capabilities } from '@/api/remote';
import type { RemoteCommand } from './messages';

/** What a device that others control lets them do to its sound. */
export type TargetSupport = { volume: boolean; mute: boolean };

/** Null for a device that nobody controls: phones and tablets are in somebody's hand. */
export const targetSupport = (device: { isTV: boolean; inAppVolume: boolean }): TargetSupport | null =>
  device.isTV ? { volume: device.inAppVolume, mute: true } : null;

const supportedCommands = ({ volume, mute }: TargetSupport): GeneralCommandType[] => [
  ...(volume ? (['SetVolume', 'VolumeUp', 'VolumeDown'] as const) : []),
  ...(mute ? (['Mute', 'Unmute', 'ToggleMute'] as const) : []),
  'SetAudioStreamIndex',
  'SetSubtitleStreamIndex',
  'DisplayMessage',
];

export const capabilitiesFor = (support: TargetSupport) =>
  ({
    PlayableMediaTypes: ['Video', 'Audio'],
    SupportedCommands: supportedCommands(support),
    SupportsMediaControl: true,
    SupportsPersistentIdentifier: true,
  }) satisfies Capabilities;

/** Servers also hand on what a device never said it can do. */
export function allowedBy({ volume, mute }: TargetSupport, { kind }: RemoteCommand): boolean {
  if (kind === 'setVolume' || kind === 'volumeStep') return volume;
  return kind !== 'mute' || mute;
}
