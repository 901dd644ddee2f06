/** The character sheet: who one is, what one can do, what works on one, and what people think. */

import { useSignal } from '@preact/signals';
import type { ActiveEffect, Entity, SpellRecord } from '../../rules/entity';
import { KeyButton } from '../parts/keyPrompt';
import type { Tab } from '../parts/tabs';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { CombatPage } from './combatPage';
import { FamilyPage, HoldingsPage } from './holdingsPage';
import { SkillsPage } from './skillsPage';
import { SpellsPage } from './spellsPage';
import { StandingPage } from './standingPage';
import { StatsPage } from './statsPage';
import './character.css';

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
  /** Begins to cast; the window is closed by then. */
  cast(spell: SpellRecord): void;
  /** The regions that have an opinion, the present one first. */
  law(): readonly LawLine[];
  /** How the air feels, in words; nothing where nobody minds. */
  felt(): string | null;
  /** Gold, houses and beasts that one has in the land. */
  holdings(): readonly Holding[];
  /** Who waits at home. */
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

const PAGES = {
  stats: StatsPage,
  skills: SkillsPage,
  spells: SpellsPage,
  combat: CombatPage,
  standing: StandingPage,
  holdings: HoldingsPage,
  family: FamilyPage,
} as const;
export type SheetPage = keyof typeof PAGES;

function Sheet({ host, first, close }: SheetPageProps & { readonly first: SheetPage }) {
  const page = useSignal(first);
  const list = (Object.keys(PAGES) as SheetPage[]).map(
    (id): Tab<SheetPage> => ({ id, label: t(`sheet.page.${id}`) }),
  );
  const Page = PAGES[page.value];
  return (
    <Window
      title={host.entity.name}
      size="large"
      action={first === 'spells' ? 'castSpell' : 'characterSheet'}
      onClose={close}
      footer={
        <>
          <KeyButton
            code="KeyR"
            pad="Pad2"
            label={t('keys.action.rest')}
            onPress={() => {
              close();
              host.rest();
            }}
          />
          <KeyButton
            code="KeyU"
            pad="Pad3"
            label={t('keys.action.useMagicItem')}
            onPress={() => {
              close();
              host.useMagicItem();
            }}
          />
        </>
      }
      tabs={{ list, active: page.value, onSelect: (id) => (page.value = id) }}
    >
      <Page host={host} close={close} />
    </Window>
  );
}

export const showCharacterSheet = (host: SheetHost, first: SheetPage = 'stats'): (() => void) =>
  showWindow((close) => <Sheet host={host} first={first} close={close} />);
