/** Who makes what of the sample province. */

import * as built from './architecture';
import type { ArchitectureMaker } from './parts';

export { art, sound } from './painters';
export const architecture: ArchitectureMaker = built;
