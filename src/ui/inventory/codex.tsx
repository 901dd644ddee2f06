/** The codex: all possible properties of rare items, the gems, and the sets with their bonuses. */

import { powerType } from '../../rules/items/artifacts';
import { templateOf } from '../../rules/items/templates';
import { AFFIXES, LOOT_RARITIES, type LootRarity } from '../../rules/loot/affixes';
import { GEMS } from '../../rules/loot/gems';
import { ITEM_SETS, setName, tierWord } from '../../rules/loot/itemSets';
import { powerWords } from '../../rules/magic/enchanting';
import { nameOf, thingName } from '../../rules/tableNames';
import { capitalised, listText } from '../../text/textManager';
import { Section } from '../parts/rows';
import { t } from '../words';

/**
 * One row of a table: for each rarity the strength of the same power. A number of 0 or less means
 * that the rarity has no such property.
 */
interface Entry extends Readonly<Record<LootRarity, number>> {
  readonly power: string;
}

/**
 * Each positive number becomes the words for the power at that strength. Otherwise the expression
 * is false, which Preact renders as nothing, so the cell stays empty but still holds its column.
 */
function CodexRow({ name, entry }: { readonly name: string; readonly entry: Entry }) {
  return (
    <tr>
      <th scope="row">{name}</th>
      {LOOT_RARITIES.map((rarity) => (
        <td key={rarity}>
          {entry[rarity] > 0 && powerWords({ type: powerType(entry.power), param: entry[rarity] })}
        </td>
      ))}
    </tr>
  );
}

/**
 * Header and rows both run through LOOT_RARITIES, which keeps the columns aligned. The name is
 * also the row's key, so two rows of one table must not share a name.
 */
const Table = ({ rows }: { readonly rows: readonly (readonly [name: string, entry: Entry])[] }) => (
  <table class="codex">
    <thead>
      <tr>
        <th />
        {LOOT_RARITIES.map((rarity) => (
          <th key={rarity} scope="col">
            {t(`reforge.rarity.${rarity}`)}
          </th>
        ))}
      </tr>
    </thead>
    <tbody>
      {rows.map(([name, entry]) => (
        <CodexRow key={name} name={name} entry={entry} />
      ))}
    </tbody>
  </table>
);

/**
 * Affix and gem records go to the table as they are, so they must have the shape of Entry. For the
 * pieces of a set, the first colon in the identifier becomes a space before the name is looked up.
 */
export const Codex = () => (
  <>
    <Table rows={AFFIXES.map((row) => [capitalised(nameOf('affix', row.word)), row])} />
    <Section title={t('reforge.codex.gems')} />
    <Table rows={GEMS.map((row) => [thingName(templateOf(row.gem)?.name ?? ''), row])} />
    {ITEM_SETS.map((set) => (
      <section key={set.key}>
        <Section title={setName(set)} />
        <p class="plain">{listText(set.pieces.map((piece) => thingName(piece.replace(':', ' '))))}</p>
        <ul class="lines">
          {set.tiers.map((tier) => (
            <li key={tier.key}>
              {t('gear.set.tier', {
                n: tier.at,
                name: tierWord(set, tier, 'name'),
                brief: tierWord(set, tier, 'text'),
              })}
            </li>
          ))}
        </ul>
      </section>
    ))}
  </>
);
