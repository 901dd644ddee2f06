/** What the player has left at smiths, for the character sheet. */

import type { Entity } from '../../rules/entity';
import { t } from '../../text/textManager';
import type { Holding } from '../../ui/character/sheetHost';
import { itemName } from '../../ui/inventory/itemWords';
import { repairText } from '../../ui/trade/repairText';

export const piecesAtSmiths = ({ atSmiths = [] }: Entity, now: number): readonly Holding[] =>
  atSmiths.map((item) => ({
    label: itemName(item),
    note: item.repair?.name ?? t('repair.theirs'),
    value: repairText(item, now),
  }));
