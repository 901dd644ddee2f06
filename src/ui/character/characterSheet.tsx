/** The character sheet: stats, skills, effects and reputation. */

import { useSignal } from '@preact/signals';
import { PlayerWindow } from '../classic/playerWindow';
import { KeyButton } from '../parts/keyPrompt';
import type { Tab } from '../parts/tabs';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { CombatPage } from './combatPage';
import { HomePage } from './homePage';
import type { SheetHost, SheetPageProps } from './sheetHost';
import { SkillsPage } from './skillsPage';
import { SpellsPage } from './spellsPage';
import { StandingPage } from './standingPage';
import { StatsPage } from './statsPage';
import './character.css';

const PAGES = {
  stats: { label: 'pause.tab.stats', Page: StatsPage },
  skills: { label: 'stats.skills', Page: SkillsPage },
  spells: { label: 'pause.door.spellbook', Page: SpellsPage },
  combat: { label: 'stats.title', Page: CombatPage },
  standing: { label: 'pause.stats.standing', Page: StandingPage },
  home: { label: 'pause.tab.home', Page: HomePage },
} as const;
export type SheetPage = keyof typeof PAGES;

function Sheet({ host, first, close }: SheetPageProps & { readonly first: SheetPage }) {
  const page = useSignal(first);
  const list = (Object.keys(PAGES) as SheetPage[]).map(
    (id): Tab<SheetPage> => ({ id, label: t(PAGES[id].label) }),
  );
  const { Page } = PAGES[page.value];
  return (
    <PlayerWindow
      next="inventory"
      title={host.entity.name || t('pause.stats.adventurer')}
      size="large"
      action={first === 'spells' ? 'castSpell' : 'characterSheet'}
      onClose={close}
      footer={
        <>
          <KeyButton
            does={{ action: 'rest' }}
            label={t('keys.action.rest')}
            onPress={() => {
              close();
              host.rest();
            }}
          />
          <KeyButton
            does={{ action: 'useMagicItem' }}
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
    </PlayerWindow>
  );
}

export const showCharacterSheet = (host: SheetHost, first: SheetPage = 'stats'): (() => void) =>
  showWindow((close) => <Sheet host={host} first={first} close={close} />);
