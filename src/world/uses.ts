/** The parts of the world that a feature uses. The compiler rejects all others. */

import type { WorldRuntime } from './worldRuntime';

export type Uses<Part extends keyof WorldRuntime> = Pick<WorldRuntime, Part>;
