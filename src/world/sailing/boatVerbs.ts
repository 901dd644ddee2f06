/** What the player can do with a part of a boat. */

import type { Vec3 } from '../../core/units';

export interface VerbRow<Verb> {
  readonly id: Verb;
  readonly disabled?: boolean;
  /** Shown when the player tries it while disabled. */
  readonly why?: string;
}

export interface VerbBox<Mode> {
  /** Name of the part that the verb acts on. */
  readonly part: string;
  /** Overrides the player's current interaction mode. */
  readonly mode?: Mode;
}

export interface VerbPress<Verb extends string, Node, Model, Hit, Mode> {
  readonly distance: number;
  readonly reach: number;
  readonly rows: readonly VerbRow<Verb>[];
  readonly verb: Verb;
  readonly boxes: Readonly<Partial<Record<Verb, VerbBox<Mode>>>>;
  /** The point that the player aims at. */
  readonly at: Vec3;
  readonly models: Readonly<Record<Verb, Model>>;
  readonly hit: Hit;
  readonly mode: Mode;
  say(text: string): void;
  posOf(node: Node): Vec3;
  aimed(box: VerbBox<Mode>, at: Vec3, posOf: (node: Node) => Vec3): Node | null;
  activate(model: Model, hit: Hit, node: Node, distance: number, mode: Mode): void;
}

export function pressBoatVerb<Verb extends string, Node, Model, Hit, Mode>(
  press: VerbPress<Verb, Node, Model, Hit, Mode>,
): 'far' | 'none' | 'refused' | 'pressed' {
  const { distance, reach, rows, verb, boxes, at, models, hit, mode } = press;
  if (!(distance <= reach)) return 'far';
  const row = rows.find(({ id }) => id === verb);
  if (!row) return 'none';
  if (row.disabled) {
    if (row.why) press.say(row.why);
    return 'refused';
  }
  const box = boxes[verb];
  const node = box ? press.aimed(box, at, press.posOf) : null;
  if (!box || node === null) return 'none';
  press.activate(models[verb], hit, node, distance, box.mode ?? mode);
  return 'pressed';
}
