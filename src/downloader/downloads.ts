import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';

export const downloads = {
  async init(): Promise<void> {},
  /** Queues an item, or all that a container holds, and tells the user. */
  async download(_item: BaseItemDto, _options: { quality?: number } = {}): Promise<void> {},
  async pause(_id: string): Promise<void> {},
  async resume(_id: string): Promise<void> {},
  retry(_id: string): void {},
  async cancel(_id: string): Promise<void> {},
  async remove(_id: string): Promise<void> {},
  /** A collection, or all of a show or an album. */
  async removeGroup(_id: string): Promise<void> {},
  async pauseAll(): Promise<void> {},
  async resumeAll(): Promise<void> {},
  move(_id: string, _index: number): void {},
  downloadAgain(_ids: readonly string[]): void {},
};

/** False when one of these finished downloads has lost its file. The user is offered to download it again. */
export const checkDownloadedFiles = async (_ids: readonly string[]): Promise<boolean> => true;

export const removeServerDownloads = async (_serverId: string): Promise<void> => {};

/** Starts the downloads once; a later call changes nothing. */
export const startDownloads = (): void => void downloads.init();
