export async function openUrl(url: string): Promise<void> {
  if (!/^(https?|mailto|tel):$/.test(new URL(url).protocol)) throw new Error('Nothing opens this address.');
  window.open(url, '_blank', 'noopener,noreferrer');
}

export async function openAppSettings(): Promise<void> {}
