/** What the character sheet needs from the world; shared by its pages. */

import type { Signal } from '@preact/signals';
import type { ActiveEffect, Entity, SpellRecord } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import type { QuickShelf } from '../hud/quickKeys';

/** The player's legal standing in a region. */
export interface LawLine {
  readonly region: string;
  readonly word: string;
  readonly notes: readonly string[];
}

export interface Holding {
  readonly label: string;
  readonly note?: string;
  readonly value?: string;
  /** Uses it from afar. The sheet closes first. */
  readonly act?: () => void;
}

export interface SheetHost {
  readonly entity: Entity;
  /** The weapon in the leading hand; null for bare fists. */
  readonly weapon: ItemRecord | null;
  readonly quick: QuickShelf;
  /** Starts to cast. The window closes first. */
  cast(spell: SpellRecord): void;
  /** The character's game time in minutes. */
  minutes(): number;
  /** The highest rank that guilds give automatically. */
  highestRank(): number;
  /** Reputation with a guild that the following days will bring. */
  owedBy(guild: string): number;
  /** Regions in which the player has a reputation, the current one first. */
  law(): readonly LawLine[];
  /** How warm or cold it feels; null if temperature is off. */
  felt(): string | null;
  /** The player's age in years; null if it is not known. */
  age(): number | null;
  /** Gold, houses and animals that the player owns. */
  holdings(): readonly Holding[];
  /** The household, the heirs, and companions who have died. */
  family(): readonly Holding[];
  endEffect(effect: ActiveEffect): void;
  levelUp(): void;
  /** Also opened from the sheet, because a pad has too few buttons. */
  rest(): void;
  useMagicItem(): void;
}

export interface SheetPageProps {
  readonly host: SheetHost;
  /** The spell in focus, for the keys in the footer. */
  readonly spell: Signal<SpellRecord | undefined>;
  readonly close: () => void;
}
