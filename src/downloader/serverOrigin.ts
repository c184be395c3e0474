import { patchRecord } from '@/downloads/store';
import { contextFor, isCutOff, isServerAt, ownerOf } from './accounts';
import { completeCollectionArt } from './collectionArt';
import { saveExtras } from './extras';
import type { Origin } from './origins';
import { prepare } from './prepare';

/** The servers that accounts of this device are signed in to. */
export const serverOrigin: Origin = {
  isOwned: (record) => ownerOf(record) !== null,
  isCutOff,
  isAt: isServerAt,
  async prepare(record, onMoved) {
    const context = contextFor(record);
    const { serverId, userId } = context;
    const owned = patchRecord(record.itemId, (it) => (it.userId ? it : { ...it, serverId, userId }));
    return owned && prepare(owned, context, onMoved);
  },
  extras(record) {
    const context = contextFor(record);
    completeCollectionArt(record, context);
    return saveExtras(record, context);
  },
};
