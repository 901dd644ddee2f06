/** Colours of the houses on a town's map: by trade, as the player's settings have them. */

import { BUILDING } from '../../core/codes/places';
import type { MapColour, TownView } from '../../systems/settings/options';
import { readSetting } from '../../systems/settings/settings';

const COLOURS: Readonly<Record<MapColour, string>> = {
  green: '#3f7a3a',
  blue: '#3d68b4',
  purple: '#8a4a9a',
  red: '#a3302a',
  orange: '#b07a2c',
  brown: '#8d7659',
  teal: '#2f7f7a',
  pink: '#c76a86',
  grey: '#7d7a74',
  black: '#3a2c22',
};
/** Homes while only services have colours. */
const FAINT = '#d2bf9c';

/** The setting of each trade's colour. */
const SETTINGS = {
  tavern: 'Tavern',
  temple: 'Temple',
  guild: 'Guild',
  palace: 'Palace',
  shop: 'Shop',
  house: 'House',
} as const;
export type Trade = keyof typeof SETTINGS;

/**
 * Types that have a trade of their own. tradeOf sorts the rest by number.
 */
const TRADE_OF: Readonly<Record<number, Trade>> = {
  [BUILDING.Tavern]: 'tavern',
  [BUILDING.Temple]: 'temple',
  [BUILDING.GuildHall]: 'guild',
  [BUILDING.Palace]: 'palace',
};
/**
 * The table is asked first, because any other type below House1 counts as a shop. House1 and
 * everything above it are homes.
 */
export const tradeOf = (type: number): Trade => TRADE_OF[type] ?? (type < BUILDING.House1 ? 'shop' : 'house');

/**
 * The plan view paints every trade brown, homes included. The services view fades only the homes,
 * and otherwise each trade has the colour from its setting. Each call builds a new object, so
 * callers should keep the result if they compare by identity.
 */
export function townColours(view: TownView): Readonly<Record<Trade, string>> {
  const colourOf = (trade: Trade) =>
    view === 'plan'
      ? COLOURS.brown
      : view === 'services' && trade === 'house'
        ? FAINT
        : COLOURS[readSetting('Map', SETTINGS[trade])];
  const trades = Object.keys(SETTINGS) as Trade[];
  return Object.fromEntries(trades.map((trade) => [trade, colourOf(trade)])) as Record<Trade, string>;
}
