import type { DeviceFacts } from './device';

// The address names the device that this browser tab stands for; the tab keeps it until another one is named.
const FORMS = {
  phone: { model: 'Phone', maker: null, tv: false, look: null },
  tablet: { model: 'Tablet', maker: null, tv: false, look: null },
  tv: { model: 'TV', maker: null, tv: true, look: 'modern' },
  'tv-classic': { model: 'TV', maker: null, tv: true, look: 'classic' },
  firetv: { model: 'AFTV', maker: 'Amazon', tv: true, look: null },
} as const;
const KEY = 'device';

function chosenForm(): (typeof FORMS)[keyof typeof FORMS] {
  const asked = new URLSearchParams(location.search).get('device');
  if (asked && Object.hasOwn(FORMS, asked)) sessionStorage.setItem(KEY, asked);
  return FORMS[(sessionStorage.getItem(KEY) ?? 'phone') as keyof typeof FORMS] ?? FORMS.phone;
}

const form = chosenForm();

export const device: DeviceFacts = {
  modelName: form.model,
  deviceName: null,
  manufacturer: form.maker,
  brand: form.maker,
  totalMemory: null,
  appVersion: null,
};
export const isNativeTV: boolean = form.tv;
export const startLook: 'modern' | 'classic' | null = form.look;
