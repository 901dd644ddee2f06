/** Splits the walkable area into regions without holes, row by row. */

import { type NavAgent, neighbour, type Span, type SpanField } from './spans';

const WEST = 0;
const SOUTH = 3;

interface Run {
  readonly spans: Span[];
  /** The only region south of the run; 0 if there is none, -1 if there are several. */
  below: number;
}

export function buildRegions(field: SpanField, agent: NavAgent): number {
  let regions = 0;
  for (let row = 0; row < field.nz; row++) {
    const runs: Run[] = [];
    const runOf = new Map<Span, Run>();
    for (let column = 0; column < field.nx; column++) {
      for (const span of field.spans[row * field.nx + column] ?? []) {
        if (!span.walkable) continue;
        const west = neighbour(field, span, WEST, agent);
        let run = west?.walkable ? runOf.get(west) : undefined;
        if (!run) {
          run = { spans: [], below: 0 };
          runs.push(run);
        }
        run.spans.push(span);
        runOf.set(span, run);
        const south = neighbour(field, span, SOUTH, agent);
        if (!south?.walkable) continue;
        run.below = run.below === 0 || run.below === south.reg ? south.reg : -1;
      }
    }
    // A region continues only if exactly one run follows it.
    const followers = new Map<number, number>();
    for (const { below } of runs) followers.set(below, (followers.get(below) ?? 0) + 1);
    for (const { below, spans } of runs) {
      const reg = below > 0 && followers.get(below) === 1 ? below : ++regions;
      for (const span of spans) span.reg = reg;
    }
  }
  return regions;
}
