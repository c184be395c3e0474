import { measured } from './data';
import type { Row } from './row';

/** A user's providers on their way between his devices. */
export const syncBench = (): Promise<Row[]> => measured('syncWork.ts');
