import type { ComponentType } from 'react';
import { createRegistry, type Entry } from './registry';

/** A row of the Home screen. Its component decides by itself whether it shows anything. */
export type HomeSectionEntry = Entry & { component: ComponentType };

export const homeSections = createRegistry<HomeSectionEntry>();
