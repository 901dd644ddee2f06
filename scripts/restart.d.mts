/** Runs Node.js with these arguments, and again after each crash. */
export function keepOpen(args: readonly string[], firstWait?: number): Promise<void>;
