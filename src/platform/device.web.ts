import type { DeviceFacts } from './device';
import { form, isTV } from './web/form';

export const device: DeviceFacts = {
  modelName: form.model,
  deviceName: null,
  manufacturer: form.maker,
  brand: form.maker,
  totalMemory: null,
  heapLimit: null,
  appVersion: null,
  buildNumber: null,
};
export const isNativeTV: boolean = isTV;
export const startLook: 'modern' | 'classic' | null = form.look;
