import type { DeviceFacts } from './device';
import { form } from './web/form';

export const device: DeviceFacts = {
  modelName: form.model,
  deviceName: null,
  manufacturer: form.maker,
  brand: form.maker,
  totalMemory: null,
  heapLimit: null,
  appVersion: null,
  buildNumber: null,
  osVersion: null,
};
export { isTV } from './web/form';
export const startLook: 'modern' | 'classic' | null = form.look;
