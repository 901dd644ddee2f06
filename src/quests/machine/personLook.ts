/** How the people of a quest are dressed: by their trade, or like the others of their faction. */

import { FACTION } from '../../core/codes/factions';
import { PERSON_LOOKS, type PersonLook } from '../../core/codes/people';
import { BUILDING } from '../../core/codes/places';
import { type Faction, factionOf } from '../../rules/guilds/factions';
import type { Quest } from './quest';
import type { PersonResource } from './resources';

/** Looks without `Man` or `Woman`, by the building of a trade. */
const TRADES: Readonly<Record<number, string>> = {
  [BUILDING.Alchemist]: 'alchemist',
  [BUILDING.Armorer]: 'smith',
  [BUILDING.Bank]: 'banker',
  [BUILDING.Bookseller]: 'scholar',
  [BUILDING.ClothingStore]: 'shopkeeper',
  [BUILDING.FurnitureStore]: 'shopkeeper',
  [BUILDING.GemStore]: 'shopkeeper',
  [BUILDING.GeneralStore]: 'shopkeeper',
  [BUILDING.Library]: 'scholar',
  [BUILDING.GuildHall]: 'mage',
  [BUILDING.PawnShop]: 'shopkeeper',
  [BUILDING.WeaponSmith]: 'smith',
  [BUILDING.Temple]: 'priest',
  [BUILDING.Tavern]: 'innkeeper',
  [BUILDING.Palace]: 'noble',
};
const FACTIONS: Readonly<Record<number, string>> = {
  [FACTION.MagesGuild]: 'mage',
  [FACTION.FightersGuild]: 'fighter',
  [FACTION.ThievesGuild]: 'thief',
  [FACTION.DarkBrotherhood]: 'assassin',
  [FACTION.RandomNoble]: 'noble',
  [FACTION.Merchants]: 'shopkeeper',
  [FACTION.Bards]: 'bard',
  [FACTION.Dancers]: 'dancer',
};
const KINDS: Partial<Record<Faction['kind'], string>> = {
  temple: 'priest',
  order: 'knight',
  court: 'courtier',
};

/** The occupation that everybody can see; empty for residents, and for vampires. */
export function openTrade(
  { declarations, tables }: Pick<Quest, 'declarations' | 'tables'>,
  { symbol, occupation }: Pick<PersonResource, 'symbol' | 'occupation'>,
): string {
  const declared = declarations.get(symbol);
  const [, trade = -1] = (declared?.kind === 'Person' && tables.row('factions', declared.name)) || [];
  return trade in TRADES ? occupation : '';
}

/** `trade` is a type of building, or negative. Null for people without a dress of their own. */
export function lookOfPerson(trade: number, faction: number, sex: 'male' | 'female'): PersonLook | null {
  if (faction === FACTION.Children) return sex === 'male' ? 'boy' : 'girl';
  const known = factionOf(faction);
  if (known?.kind === 'coven' && sex === 'female') return 'witch';
  // Parts of a guild dress like the guild.
  const name =
    TRADES[trade] ??
    FACTIONS[faction] ??
    (known?.kind === 'service' ? FACTIONS[known.parent ?? 0] : undefined) ??
    KINDS[known?.kind ?? 'people'];
  return PERSON_LOOKS.find((look) => look === `${name}${sex === 'male' ? 'Man' : 'Woman'}`) ?? null;
}
