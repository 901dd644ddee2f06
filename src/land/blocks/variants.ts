/**
 * World changes by quests and patches: the current variant of changed places, blocks and buildings. Saved with the
 * game. Setting a table replaces all of it.
 */

export interface WorldDataVariants {
  readonly newLocationVariants?: readonly string[] | null;
  /** By location number. */
  readonly locationVariants?: Readonly<Record<string, string>> | null;
  readonly blockVariants?: Readonly<Record<string, string>> | null;
  readonly buildingVariants?: Readonly<Record<string, string>> | null;
}

const tables = {
  newLocations: [] as readonly string[],
  locations: new Map<number, string>(),
  blocks: new Map<string, string>(),
  buildings: new Map<string, string>(),
};

/** Replaces the given tables only. */
export function setWorldDataVariants(variants?: WorldDataVariants | null): void {
  if (!variants) return;
  const { newLocationVariants, locationVariants, blockVariants, buildingVariants } = variants;
  if (newLocationVariants) tables.newLocations = [...newLocationVariants];
  if (locationVariants) {
    tables.locations = new Map(
      Object.entries(locationVariants).map(([id, variant]) => [Number(id), variant]),
    );
  }
  if (blockVariants) tables.blocks = new Map(Object.entries(blockVariants));
  if (buildingVariants) tables.buildings = new Map(Object.entries(buildingVariants));
}

/** All four tables for the save, in the form that `setWorldDataVariants` takes. */
export function getWorldDataVariants() {
  return {
    newLocationVariants: tables.newLocations,
    locationVariants: Object.fromEntries(tables.locations),
    blockVariants: Object.fromEntries(tables.blocks),
    buildingVariants: Object.fromEntries(tables.buildings),
  };
}

/** Key of a changed block. Has the place, as many places use the same block. */
export function blockVariantKey(region: number, location: number, block: string): string {
  return `${region}/${location}/${block}`;
}

export function buildingVariantKey(
  region: number,
  location: number,
  block: string,
  building: number,
): string {
  return `${blockVariantKey(region, location, block)}/${building}`;
}

/** Sets the variant of one block or building; null restores the original. */
export function selectVariant(table: 'blocks' | 'buildings', key: string, variant: string | null): void {
  if (variant === null) tables[table].delete(key);
  else tables[table].set(key, variant);
}

export function blockVariant(key: string): string | null {
  return tables.blocks.get(key) ?? null;
}

export function buildingVariant(key: string): string | null {
  return tables.buildings.get(key) ?? null;
}
