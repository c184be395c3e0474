import { type ComponentType, lazy } from 'react';

// Few see them: they load when they are shown.

type Codes = typeof import('./codes');
const part = (name: keyof Codes): ComponentType =>
  lazy(async () => ({ default: (await import('./codes'))[name] }));

export const Hotspot = part('Hotspot');
export const JoinCodes = part('JoinCodes');
