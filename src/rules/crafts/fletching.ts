/** Arrows from a piece of wood, and a knife that one always has. */

import { t } from '../../text/textManager';
import type { ItemRecord } from '../items/item';
import { makeArrows } from '../items/makeItem';
import { addItemToList, takeFromList } from '../items/stacks';
import { templateNamed, templateOf } from '../items/templates';

const YIELDS = new Map([
  [templateNamed('Firewood').index, 4],
  [templateNamed('Pine Branch').index, 6],
]);

export const arrowsFrom = ({ templateIndex, questItem }: ItemRecord): number =>
  questItem ? 0 : (YIELDS.get(templateIndex) ?? 0);

/** Makes arrows of one piece of wood; null when it is none, or not there. */
export function fletchArrows(
  wood: ItemRecord,
  items: ItemRecord[],
  { localItems = items }: { readonly localItems?: ItemRecord[] } = {},
): { readonly kind: 'text'; readonly text: string } | null {
  const count = arrowsFrom(wood);
  if (count === 0 || !takeFromList(items, wood, 1)) return null;
  addItemToList(localItems, makeArrows(count));
  const name = templateOf(wood.templateIndex)?.name;
  return { kind: 'text', text: t('craft.fletched', { count, wood: name ?? t('craft.wood') }) };
}
