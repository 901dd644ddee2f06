/** The models that a worn item adds to a body, and the body parts that it hides. */

/**
 * Body parts by the numbers in records. A part has one model: an outer item replaces what is below. `bones` is set for
 * parts that follow a single bone, and are modelled relative to it.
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
  // Parts that no bare body has.
  { name: 'skirt', bones: [] },
  { name: 'collar', bones: [] },
  { name: 'shoulders', bones: [] },
  { name: 'cloak', bones: [] },
  { name: 'helm', bones: [] },
  { name: 'weapon', bones: ['weapon'] },
  { name: 'held', bones: ['held'] },
  { name: 'shield', bones: ['shield'] },
  // Sheathed weapons.
  { name: 'atHip', bones: ['hip'] },
  { name: 'onBack', bones: ['back'] },
  // Sheaths and quivers, with or without their weapon.
  { name: 'scabbard', bones: ['hip'] },
  { name: 'quiver', bones: ['back'] },
] as const;
export type PartName = (typeof PART_ROWS)[number]['name'];

export interface ItemPart {
  readonly part: number;
  /** Ids of body records; null if the part is only hidden. */
  male: string | null;
  female: string | null;
}

export interface BodyRecord {
  readonly id: string;
  readonly model: string;
  readonly hues: readonly Hue[];
}

/** Replaces a colour of the model. */
export interface Hue {
  readonly from: number;
  readonly to: number;
  readonly lighter: number;
  /** Index in `GRAINS`, or null to keep the model's own. */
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

/** The first row of each part counts. If a row has no female model, the male one is used. */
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
