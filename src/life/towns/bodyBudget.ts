/**
 * Chooses which residents of a town are drawn, as their number is limited. Groups are drawn completely or not at all.
 */

/** Groups are preferred: they count as this many metres nearer. */
const GROUP_BONUS_M = 8;

export interface BodyCandidate<Resident> {
  readonly res: Resident;
  /** Metres from the player. */
  readonly d: number;
}

export function pickResidentsWithinBudget<Resident extends { readonly id: string }>(
  candidates: readonly BodyCandidate<Resident>[],
  groupOf: (id: string) => string | null | undefined,
  budget: number,
): Set<Resident> {
  const entries: { readonly residents: Resident[]; d: number }[] = [];
  const groups = new Map<string, (typeof entries)[number]>();
  for (const { res, d } of candidates) {
    const group = groupOf(res.id);
    const distance = group ? d - GROUP_BONUS_M : d;
    const known = group ? groups.get(group) : undefined;
    if (known) {
      known.residents.push(res);
      known.d = Math.min(known.d, distance);
      continue;
    }
    const entry = { residents: [res], d: distance };
    entries.push(entry);
    if (group) groups.set(group, entry);
  }
  entries.sort((a, b) => a.d - b.d || (a.residents[0]!.id < b.residents[0]!.id ? -1 : 1));
  const admitted = new Set<Resident>();
  for (const { residents } of entries) {
    if (admitted.size + residents.length <= budget) for (const res of residents) admitted.add(res);
  }
  return admitted;
}
