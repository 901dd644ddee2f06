/** Bundles an entry of `tools` for Node.js. Returns the path of the built file. */
export function buildTool(entry: string): Promise<string>;
