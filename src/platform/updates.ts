import * as Updates from 'expo-updates';

export type OtaFacts = {
  enabled: boolean;
  /** The script that came with the app package is the one that runs. */
  embedded: boolean;
  updateId: string | null;
  createdAt: Date | null;
  runtimeVersion: string | null;
};

export const readOta = (): OtaFacts => ({
  enabled: Updates.isEnabled,
  embedded: Updates.isEmbeddedLaunch,
  updateId: Updates.updateId,
  createdAt: Updates.createdAt,
  runtimeVersion: Updates.runtimeVersion,
});

export const reloadApp = (): Promise<void> => Updates.reloadAsync();
