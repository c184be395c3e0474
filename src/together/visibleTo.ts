type Around = {
  network: { kind: 'wifi' | 'ethernet' | null; ssid: string | null };
  /** The state of Bluetooth. */
  ble: string | null;
  hotspot: { ssid: string } | null;
};

/** Who can find a room that this device hosts, a line each. */
export function visibleTo({ network, ble, hotspot }: Around): string[] {
  const lines: string[] = [];
  if (network.kind === 'wifi')
    lines.push(network.ssid ? `Devices on the Wi-Fi “${network.ssid}”` : 'Devices on this Wi-Fi');
  else if (network.kind === 'ethernet') lines.push('Devices on this network');
  if (hotspot) lines.push(`Devices that join the Wi-Fi “${hotspot.ssid}”`);
  if (ble === 'on') lines.push('Phones and tablets nearby over Bluetooth');
  return lines.length ? lines : ['No Wi-Fi: nobody can find this session. Make a hotspot.'];
}

export const ONLY_BY_CODE = 'Only people with your code (the session does not show nearby)';
