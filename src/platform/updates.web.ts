import type { OtaFacts } from './updates';

export const readOta = (): OtaFacts => ({
  enabled: false,
  embedded: true,
  updateId: null,
  createdAt: null,
  runtimeVersion: null,
});

export async function reloadApp(): Promise<void> {
  location.reload();
}
