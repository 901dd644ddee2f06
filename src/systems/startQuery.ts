/** The page's address when an heir starts a new life. It also works if the player reloads the page meanwhile. */

/** Parameters of the previous start, which are removed. */
const OLD = [
  'load',
  'loadkey',
  'classicload',
  'classic',
  'class',
  'test',
  'realm',
  'realmnew',
  'spawn',
  'legacyborn',
] as const;

export interface BirthPlace {
  readonly region?: string;
  readonly loc?: string;
}

/** The query that starts the game as the heir with this id. */
export function restartQueryForLegacy(query: string, legacy: number | string, place?: BirthPlace): string {
  const wishes = new URLSearchParams(query);
  for (const key of OLD) wishes.delete(key);
  wishes.set('world', '1');
  if (wishes.has('rarezi')) wishes.set('realmnew', '1');
  wishes.set('legacyborn', String(legacy));
  if (place?.region !== undefined) wishes.set('region', place.region);
  if (place?.loc !== undefined) wishes.set('loc', place.loc);
  return `?${wishes}`;
}
