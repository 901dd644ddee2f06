/** Runs Node.js with these arguments, and again after each crash. */
export function runWithRestarts(args: readonly string[], firstDelay?: number): Promise<void>;
