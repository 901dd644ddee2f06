/** Runs the service with these arguments of Node.js, and starts it again after a crash. */
export function keepOpen(args: readonly string[], firstWait?: number): Promise<void>;
