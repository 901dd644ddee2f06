/** What the character sheet asks of the world, and hands to each of its pages. */

import type { ActiveEffect, Entity, SpellRecord } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import type { QuickShelf } from '../hud/quickKeys';

/** What the law of a region thinks of one. */
export interface LawLine {
  readonly region: string;
  readonly word: string;
  readonly notes: readonly string[];
}

export interface Holding {
  readonly label: string;
  readonly note?: string;
  readonly value?: string;
  /** What one can do with it from afar; the sheet is closed by then. */
  readonly act?: () => void;
}

export interface SheetHost {
  readonly entity: Entity;
  /** What they strike with now, in whichever hand leads; null for the fist. */
  readonly weapon: ItemRecord | null;
  readonly quick: QuickShelf;
  /** Begins to cast; the window is closed by then. */
  cast(spell: SpellRecord): void;
  /** The character's own time. */
  minutes(): number;
  /** The highest rank that a guild gives by itself. */
  highestRank(): number;
  /** The regions that have an opinion, the present one first. */
  law(): readonly LawLine[];
  /** How the air feels, in words; nothing where nobody minds. */
  felt(): string | null;
  /** Gold, houses and beasts that one has in the land. */
  holdings(): readonly Holding[];
  /** Who waits at home, and who does not come home any more. */
  family(): readonly Holding[];
  endEffect(effect: ActiveEffect): void;
  levelUp(): void;
  /** A pad has fewer buttons than there are things to do: these open from the sheet, too. */
  rest(): void;
  useMagicItem(): void;
}

export interface SheetPageProps {
  readonly host: SheetHost;
  readonly close: () => void;
}
