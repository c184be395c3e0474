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

/** What the service says of a newer script; null when there is none. */
export async function findScript(): Promise<unknown> {
  const { isAvailable, manifest } = await Updates.checkForUpdateAsync();
  return isAvailable ? manifest : null;
}

/** Loads it for the next start. False when it was there already, or is gone. */
export const fetchScript = async (): Promise<boolean> => (await Updates.fetchUpdateAsync()).isNew;

export const reloadApp = (): Promise<void> => Updates.reloadAsync();
