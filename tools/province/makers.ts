/** Connects the interfaces of `parts.ts` with their implementations. */

import * as built from './architecture';
import type { ArchitectureMaker } from './parts';

export { art, sound } from './painters';
export const architecture: ArchitectureMaker = built;
