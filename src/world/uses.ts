/** What a feature uses of the world: its constructor names the parts, and the compiler refuses all others. */

import type { WorldRuntime } from './worldRuntime';

export type Uses<Part extends keyof WorldRuntime> = Pick<WorldRuntime, Part>;
