import { ROMAN_NUMERALS } from '../../life/sea/comeSailAwayHulls';
import type { Hull } from '../../life/sea/hulls';
import { t } from '../../text/textManager';
import type { Boat, BoatActions } from './boat';

export const hullName = ({ name }: Hull): string => t(`sea.hull.${name.replaceAll(' ', '')}`);

/** For boats whose chest the player cannot use. */
export const helmOnly =
  (name: () => string): BoatActions['name'] =>
  (verb) =>
    verb === 'helm' ? name() : null;

/** Name of one of the player's boats. Boats of the same kind are numbered. */
export function boatLabel(boat: Boat, boats: readonly Boat[]): string {
  const alike = boats.filter(({ hull }) => hull === boat.hull);
  const numeral = alike.length > 1 ? ROMAN_NUMERALS[alike.indexOf(boat)] : undefined;
  const name = hullName(boat.hull);
  return t(boat.due === null ? 'sea.yours' : 'sea.hired', { boat: numeral ? `${name} ${numeral}` : name });
}
