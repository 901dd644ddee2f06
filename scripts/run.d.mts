/** Builds an entry of `tools` for Node.js; answers the built file. */
export function buildTool(entry: string): Promise<string>;
