/** Makes arrows from wood. The knife for it is always available. */

import { t } from '../../text/textManager';
import { type ItemRecord, mayPartWith } from '../items/item';
import { makeArrows } from '../items/makeItem';
import { addItemToList, takeFromList } from '../items/stacks';
import { templateNamed, templateOf } from '../items/templates';
import { thingName } from '../tableNames';

const YIELDS = new Map([
  [templateNamed('Firewood').index, 4],
  [templateNamed('Pine Branch').index, 6],
]);

export const arrowsFrom = (item: ItemRecord): number =>
  mayPartWith(item) ? (YIELDS.get(item.templateIndex) ?? 0) : 0;

/** Makes arrows from one piece of wood; null if it is the wrong kind or missing. */
export function fletchArrows(
  wood: ItemRecord,
  items: ItemRecord[],
  { localItems = items }: { readonly localItems?: ItemRecord[] } = {},
): { readonly kind: 'text'; readonly text: string } | null {
  const count = arrowsFrom(wood);
  if (count === 0 || !takeFromList(items, wood, 1)) return null;
  addItemToList(localItems, makeArrows(count));
  const name = templateOf(wood.templateIndex)?.name;
  return {
    kind: 'text',
    text: t('craft.fletched', { count, wood: name ? thingName(name) : t('craft.wood') }),
  };
}
