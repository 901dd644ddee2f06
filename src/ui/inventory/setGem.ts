/** Setting a gem from the pack: choosing the piece and the property that it replaces. */

import type { Entity } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import { linePower } from '../../rules/loot/affixes';
import { gemPower } from '../../rules/loot/gems';
import { hasLines, PRICES, reforgeRefusal, setGem, takeGem } from '../../rules/loot/reforge';
import { powerWords } from '../../rules/magic/enchanting';
import { messageBox } from '../notify';
import { yesNo } from '../parts/messageBox';
import { pickFromList } from '../parts/pickFromList';
import { t } from '../words';
import { itemName } from './itemWords';

/**
 * Puts properties and gems into words and lets the player choose where a gem goes. askGemPlace
 * lists the places from gemPlaces with effect and price, and the picked one goes to setGem. If a
 * gem is already there, a question and takeGem come first. A property without a power gets a text
 * of its own, so its row is not blank.
 */
export function lineWords(item: ItemRecord, line: number): string {
  const power = linePower(item, line);
  return power ? powerWords(power) : t('reforge.sleeps');
}

/** What a gem would add to a property, and what would be lost. */
export function gemWords(gem: ItemRecord, piece: ItemRecord, line: number): string {
  // A piece without lines, or a gem without a power for this rarity, ends as an empty text.
  const power = hasLines(piece) ? gemPower(gem.templateIndex, piece.rarity) : null;
  if (!power) return '';
  const words = powerWords(power);
  return linePower(piece, line)
    ? t('reforge.setGem.instead', { power: words, line: lineWords(piece, line) })
    : words;
}

interface Place {
  readonly piece: ItemRecord;
  readonly line: number;
}

/** Properties that can take a gem, including those that already have one. */
export const gemPlaces = (entity: Entity): readonly Place[] =>
  entity.items.filter(hasLines).flatMap((piece) =>
    (piece.affixes ?? []).flatMap((_, line) => {
      // Only these two refusals remove a place. With any other it stays listed, and setGem reports
      // the reason after the choice.
      const refusal = reforgeRefusal(entity, 'setGem', piece, line);
      return refusal === 'fixed' || refusal === 'unidentified' ? [] : [{ piece, line }];
    }),
  );

export function askGemPlace(
  entity: Entity,
  gem: ItemRecord,
  showMessage: (line: string, refuses?: boolean) => void,
): void {
  const places = gemPlaces(entity);
  const labels = places.map(({ piece, line }) =>
    t('reforge.place', {
      name: itemName(piece),
      power: gemWords(gem, piece, line),
      gold: PRICES.setGem(piece).gold,
    }),
  );
  const set = async ({ piece, line }: Place) => {
    // The old gem must be broken first. A gem numbered 0 counts as present too.
    if (typeof piece.affixes?.[line]?.gem === 'number') {
      const title = t('reforge.setGem', { gem: itemName(gem) });
      const answer = await messageBox(t('reforge.breakGem.ask'), { title, buttons: yesNo(), destroys: true });
      if (answer !== 0) return;
      // Breaks the old gem only if the player can pay for the new one.
      if (entity.gold < PRICES.setGem(piece).gold) {
        showMessage(t('reforge.refuse.gold'), true);
        return;
      }
      takeGem(entity, piece, line, 'breakGem');
    }
    const refusal = setGem(entity, piece, line, gem);
    showMessage(
      refusal ? t(`reforge.refuse.${refusal}`) : t('reforge.gemSet', { power: lineWords(piece, line) }),
      refusal !== null,
    );
  };
  // Labels and places have the same order, so the picked index leads back to its place.
  pickFromList(labels, (index) => void set(places[index]!), t('reforge.setGem', { gem: itemName(gem) }));
}
