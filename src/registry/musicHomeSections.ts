import type { ComponentType } from 'react';
import { createRegistry, type Entry } from './registry';

/**
 * Rows on the home of a music library. Each calls `useMusicHomeRow` (music/homeRow) and decides by itself whether it
 * shows anything.
 */
export type MusicHomeSectionEntry = Entry & { component: ComponentType<{ libraryId: string }> };

export const musicHomeSections = createRegistry<MusicHomeSectionEntry>();
