/** Pages for the guild's common property: gold, items and materials. */

import type { GuildMaterial } from '../../../net/account/guild';
import { MATERIALS_OF_WORK } from '../../../rules/crafts/stores';
import { planCarryTransfer } from '../../../rules/items/carry';
import type { ItemRecord } from '../../../rules/items/item';
import { makeItem } from '../../../rules/items/makeItem';
import { readItemRecord } from '../../../rules/items/readItem';
import { countOf } from '../../../rules/items/stacks';
import { mayDo, VAULT_SLOTS } from '../../../rules/online/guilds/guild';
import { isUnlisted } from '../../../rules/online/market';
import { thingName } from '../../../rules/tableNames';
import { askAmount } from '../../inventory/askAmount';
import { ItemRow, itemId } from '../../inventory/itemRow';
import { sorted } from '../../inventory/itemTabs';
import { itemName } from '../../inventory/itemWords';
import { ActionRow, Section } from '../../parts/rows';
import { t } from '../../words';
import { goldText, type PageProps } from './memberPages';
import '../../inventory/inventory.css';

/**
 * Moves gold, items and materials between the player and the guild. The pages only check and ask;
 * the desk sends the request, and goods change hands when its reply contains a deal. The vault and
 * the stores share one list of things to give, split by whether an item is a material, while the
 * treasury works with plain amounts. Rights decide what may be taken out, and giving needs none
 * here.
 */
export function TreasuryPage({ desk, guild }: PageProps) {
  const { gold, rank, grants } = guild;
  const { trader } = desk;
  // The upper limit is the purse of the side that pays: the player's gold for payGuild, the
  // guild's for drawGold. The request's name also picks the success text under guilds.told.
  const move = (request: 'payGuild' | 'drawGold', most: number, title: string) =>
    askAmount(
      title,
      most,
      (amount) =>
        desk.act(request, { gold: amount }, t(`guilds.told.${request}`, { gold: goldText(amount) })),
      { deed: title, question: t('gear.howMuch') },
    );
  return (
    <>
      <p class="message">{t('guilds.holds', { gold: goldText(gold) })}</p>
      <ActionRow
        label={t('guilds.payGuild')}
        value={goldText(trader.gold)}
        disabled={trader.gold < 1}
        onPress={() => move('payGuild', trader.gold, t('guilds.payGuild'))}
      />
      {mayDo('takeGold', rank, grants) && (
        <ActionRow
          label={t('guilds.drawGold')}
          disabled={gold < 1}
          onPress={() => move('drawGold', gold, t('guilds.drawGold'))}
        />
      )}
      <p class="message">{t('guilds.treasuryNote')}</p>
    </>
  );
}

/**
 * The vault uses the opposite of this test, so an item that can be given appears on exactly one of
 * the two pages.
 */
const isMaterial = ({ templateIndex }: ItemRecord): boolean => MATERIALS_OF_WORK.has(templateIndex);

/** Items in the player's pack that fit this page. A press donates one. */
function OwnThings({ desk, of }: Pick<PageProps, 'desk'> & { of(item: ItemRecord): boolean }) {
  // Leaves out what is worn, what counts as unlisted and what cannot be read as an item record. An
  // equipSlot that is a number marks a worn item.
  const own = sorted(desk.trader.items).filter(
    (item) => typeof item.equipSlot !== 'number' && !isUnlisted(item) && readItemRecord(item) && of(item),
  );
  const give = (item: ItemRecord) => {
    const message = t('guilds.gave', { name: itemName(item) });
    const all = countOf(item);
    // Sends a copy of the record with the chosen count. Giving 5 from a stack of 12 sends the item
    // with a stackCount of 5 and leaves the pack alone; a copy that cannot be read sends nothing.
    const hand = (stackCount: number) => {
      const piece = readItemRecord({ ...item, stackCount });
      if (piece) desk.act('giveGuild', { item: piece }, message);
    };
    // A single item is given at once, without asking for an amount.
    if (all === 1) hand(1);
    else askAmount(itemName(item), all, hand, { deed: t('market.give') });
  };
  return (
    <>
      <Section title={t('guilds.give')} />
      {own.map((item) => (
        <ItemRow key={itemId(item)} item={item} onPress={() => give(item)} />
      ))}
      {own.length === 0 && <p class="nothing">{t('gear.nothing')}</p>}
    </>
  );
}

export function VaultPage({ desk, guild }: PageProps) {
  const { pieces, left } = guild;
  // A piece is asked for by its id, with no amount. If the player cannot carry it, the refusal
  // comes from here and no request is sent.
  const take = (id: string, item: ItemRecord) => {
    if (planCarryTransfer(desk.trader, item).short) desk.notice.refuse(t('gear.tooHeavy'));
    else desk.act('takePiece', { piece: id }, t('guilds.took', { name: itemName(item) }));
  };
  return (
    <>
      <p class="message">{t('guilds.vaultNote', { n: pieces.length, most: VAULT_SLOTS, left })}</p>
      {pieces.map(({ id, item, giver }) => (
        <ItemRow key={id} item={item} value={giver} onPress={() => take(id, item)} />
      ))}
      {pieces.length === 0 && <p class="nothing">{t('guilds.vaultEmpty')}</p>}
      <OwnThings desk={desk} of={(item) => !isMaterial(item)} />
    </>
  );
}

export function StoresPage({ desk, guild }: PageProps) {
  const { materials, rank, grants } = guild;
  // With this right the whole store is open; without it, only the player's own share.
  const takesAll = mayDo('takeStores', rank, grants);
  const take = ({ material, count, own }: GuildMaterial) => {
    const name = thingName(MATERIALS_OF_WORK.get(material)?.name ?? '');
    // The limit is the smaller of what may be taken and what can still be carried. With 40 lying
    // there and an own share of 6, a member without the right can take 6 at most, or 4 if only 4
    // fit.
    const most = planCarryTransfer(desk.trader, makeItem(material, takesAll ? count : own)).amount;
    // An amount of 0 means that not even one can be carried, so there is nothing to ask about.
    if (most === 0) desk.notice.refuse(t('gear.tooHeavy'));
    else
      askAmount(
        name,
        most,
        (wished) => desk.act('takeStores', { material, count: wished }, t('guilds.took', { name })),
        { deed: t('gear.take') },
      );
  };
  // The rows show the full count even to members who may take only their share. Without the right
  // and without a share the row is disabled, so take never starts from a share of 0.
  return (
    <>
      <p class="message">{t(takesAll ? 'guilds.storesAll' : 'guilds.storesOwn')}</p>
      {materials.map((lying) => (
        <ActionRow
          key={lying.material}
          label={thingName(MATERIALS_OF_WORK.get(lying.material)?.name ?? '')}
          note={lying.own > 0 ? t('guilds.ownShare', { n: lying.own }) : undefined}
          value={String(lying.count)}
          disabled={!takesAll && lying.own === 0}
          onPress={() => take(lying)}
        />
      ))}
      {materials.length === 0 && <p class="nothing">{t('guilds.storesEmpty')}</p>}
      <OwnThings desk={desk} of={isMaterial} />
    </>
  );
}
