/** What a worn thing adds to a body, and which parts of the body it hides. */

/**
 * By the numbers that records name. A part is there once: whatever is worn over another takes its place. `bones` are
 * there for what hangs on one alone, drawn as seen from that bone.
 */
export const PART_ROWS = [
  { name: 'head', bones: [] },
  { name: 'hair', bones: [] },
  { name: 'neck', bones: [] },
  { name: 'chest', bones: [] },
  { name: 'belly', bones: [] },
  { name: 'hips', bones: [] },
  { name: 'upperArms', bones: [] },
  { name: 'forearms', bones: [] },
  { name: 'hands', bones: [] },
  { name: 'thighs', bones: [] },
  { name: 'shins', bones: [] },
  { name: 'feet', bones: [] },
  // No body has these by itself.
  { name: 'skirt', bones: [] },
  { name: 'collar', bones: [] },
  { name: 'shoulders', bones: [] },
  { name: 'cloak', bones: [] },
  { name: 'helm', bones: [] },
  { name: 'weapon', bones: ['weapon'] },
  { name: 'held', bones: ['held'] },
  { name: 'shield', bones: ['shield'] },
  // Where arms are carried that nobody holds.
  { name: 'atHip', bones: ['hip'] },
  { name: 'onBack', bones: ['back'] },
  // What they are carried in, whether they are in it or not.
  { name: 'scabbard', bones: ['hip'] },
  { name: 'quiver', bones: ['back'] },
] as const;
export type PartName = (typeof PART_ROWS)[number]['name'];

export interface ItemPart {
  readonly part: number;
  /** Ids of body records; null where a part is only hidden. */
  male: string | null;
  female: string | null;
}

export interface BodyRecord {
  readonly id: string;
  readonly model: string;
  readonly hues: readonly Hue[];
}

/** A colour of a model that a people has in another one. */
export interface Hue {
  readonly from: number;
  readonly to: number;
  readonly lighter: number;
  /** Place in `GRAINS`, or null for the model's own. */
  readonly grain: number | null;
}

export interface PartAdd {
  readonly slot: string;
  readonly partName: PartName;
  readonly bones: readonly string[];
  readonly model: string;
  readonly recordId: string;
}

export interface PartAdds {
  readonly adds: readonly PartAdd[];
  readonly reserved: readonly PartName[];
}

/** Each part counts once, by its first row; what the women's row leaves out is taken from the men's. */
export function tarnPartAdds(
  item: { readonly id: string; readonly parts: readonly ItemPart[] },
  bodies: ReadonlyMap<string, BodyRecord>,
  female: boolean,
): PartAdds {
  const adds: PartAdd[] = [];
  const reserved: PartName[] = [];
  const seen = new Set<number>();
  for (const { part, male, female: hers } of item.parts) {
    const row = PART_ROWS[part];
    if (!row || seen.has(part)) continue;
    seen.add(part);
    const recordId = ((female ? hers : null) ?? male ?? '').toLowerCase();
    const body = bodies.get(recordId);
    if (!body) reserved.push(row.name);
    else
      adds.push({
        slot: `${row.name} (${item.id})`,
        partName: row.name,
        bones: row.bones,
        model: body.model,
        recordId,
      });
  }
  return { adds, reserved };
}
