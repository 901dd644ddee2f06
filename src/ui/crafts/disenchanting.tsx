/** The enchanting table: breaks down enchanted pieces of the player's own make. Takes two presses. */

import { useSignal } from '@preact/signals';
import { FACTION } from '../../core/codes/factions';
import { disenchant, type Essence, essenceIn, essenceRoom } from '../../rules/crafts/disenchant';
import type { Bench } from '../../rules/crafts/making';
import { hasPath } from '../../rules/crafts/paths';
import { isAtLimit } from '../../rules/crafts/professions';
import { GUILDS, rankTitle } from '../../rules/guilds/guilds';
import type { ItemRecord } from '../../rules/items/item';
import { nameOf } from '../../rules/tableNames';
import { sentences } from '../../text/compose';
import { itemId } from '../inventory/itemRow';
import { itemName } from '../inventory/itemWords';
import { ActionRow } from '../parts/rows';
import { t } from '../words';
import { limitText, newRanksText } from './stationWords';

const MAGES = GUILDS.find(({ faction }) => faction === FACTION.MagesGuild)!;

/**
 * The first press on a piece arms it, the second breaks it down after the delay. Room for essence
 * is checked at both presses, gold only at the second.
 */
export function Disenchanting(props: {
  readonly bench: Bench;
  /** Runs `act` after a short delay. */
  wait(act: () => void): void;
  showMessage(line: string, refuses?: boolean): void;
}) {
  const { bench, wait, showMessage } = props;
  const { work, maker, fee } = bench;
  // The item itself, compared by identity, so pressing another piece arms that one instead of
  // breaking down either.
  const armed = useSignal<ItemRecord | null>(null);
  // Only pieces that yield essence are listed. The later calls of essenceIn rely on this when they
  // assume a result.
  const pieces = maker.items.filter((item) => essenceIn(item, work));
  const isDouble = hasPath(work, 'disenchanter');
  const textOf = (left: Essence) =>
    t(isDouble ? 'prof.page.enchant.givesTwo' : 'prof.page.enchant.gives', { ...left });
  const press = (item: ItemRecord) => {
    // Essence that fits exactly is accepted: with room for 5, a piece giving 5 passes and one
    // giving 6 is refused without being armed.
    const room = essenceRoom(maker);
    if (essenceIn(item, work)!.essence > room) {
      showMessage(t('prof.page.enchant.full', { n: room }), true);
      return;
    }
    if (armed.value !== item) {
      armed.value = item;
      return;
    }
    // Disarmed before the gold is checked, so after a refusal for lack of gold the piece needs two
    // presses again.
    armed.value = null;
    if (maker.gold < fee) {
      showMessage(t('prof.page.purse.enchanter', { fee, have: maker.gold }), true);
      return;
    }
    showMessage(t('prof.page.enchant.busy'));
    wait(() => {
      // A copy from before the deed. Comparing it with the practice afterwards shows which ranks
      // are new; a mere reference could show no difference if the record is changed in place.
      const practice = { ...work.practice };
      // Without a result, no gain is announced.
      const left = disenchant(maker, item, work, fee);
      if (left) showMessage(sentences(textOf(left), newRanksText(practice, work.practice)));
    });
  };
  // Falls back to rank 0 if the guild's services don't list this one.
  const from = MAGES.services.find(({ name }) => name === 'MakeMagicItems')?.rank ?? 0;
  return (
    <div class="rows">
      <p class="note">
        {t('prof.page.enchant.counter', {
          counter: t('enchant.title'),
          guild: nameOf('guild', MAGES.name),
          title: rankTitle(MAGES, from, maker),
        })}
      </p>
      {isAtLimit(work.practice, 'enchanting') && <p class="note">{limitText(work.practice)}</p>}
      {pieces.length === 0 && (
        <p class="nothing">{sentences(t('prof.page.enchant.none'), t('prof.page.how.masterworks'))}</p>
      )}
      {pieces.map((item) => (
        <ActionRow
          key={itemId(item)}
          label={itemName(item)}
          note={textOf(essenceIn(item, work)!)}
          value={t(armed.value === item ? 'prof.page.enchant.armed' : 'prof.page.enchant.go')}
          ignoresDoublePress={armed.value === item}
          onPress={() => press(item)}
        />
      ))}
    </div>
  );
}
