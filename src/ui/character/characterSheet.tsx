/** The character sheet: stats, skills, effects and reputation. */

import { useSignal } from '@preact/signals';
import { PlayerWindow } from '../classic/playerWindow';
import { QuickKeyButton } from '../hud/quickKeys';
import { ActionPrompt, ChoosePrompt, KeyButton } from '../parts/keyPrompt';
import { NoticeLine, useNotice } from '../parts/notice';
import type { Tab } from '../parts/tabs';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { CombatPage } from './combatPage';
import { HomePage } from './homePage';
import type { SheetHost } from './sheetHost';
import { SkillsPage } from './skillsPage';
import { SpellsPage } from './spellsPage';
import { StandingPage } from './standingPage';
import { StatsPage } from './statsPage';
import './character.css';

/**
 * The order of the entries is the order of the tabs, and the keys are the page ids that callers
 * may pass. Labels are text keys, translated when the sheet renders.
 */
const PAGES = {
  stats: { label: 'pause.tab.stats', Page: StatsPage },
  skills: { label: 'stats.skills', Page: SkillsPage },
  spells: { label: 'pause.door.spellbook', Page: SpellsPage },
  combat: { label: 'stats.title', Page: CombatPage },
  standing: { label: 'pause.stats.standing', Page: StandingPage },
  home: { label: 'pause.tab.home', Page: HomePage },
} as const;
export type SheetPage = keyof typeof PAGES;

/**
 * The window's `action` follows `first`, the page it was opened on, and does not change when the
 * player switches tabs. The footer does follow the current page: spell prompts on the spells page
 * if a spell is selected, otherwise rest and magic item.
 */
function Sheet(props: { readonly host: SheetHost; readonly first: SheetPage; readonly close: () => void }) {
  const { host, first, close } = props;
  // `first` sets just the starting value; from then on the tabs write to this signal.
  const page = useSignal(first);
  // The selection lives here and not in the spells page, because the footer needs it too and it
  // has to outlast a change of tab. It is undefined for someone without spells, and the footer
  // then falls back to the general buttons.
  const spell = useSignal(host.entity.spells[0]);
  const notice = useNotice();
  const list = (Object.keys(PAGES) as SheetPage[]).map(
    (id): Tab<SheetPage> => ({ id, label: t(PAGES[id].label) }),
  );
  // Reading `page.value` during render subscribes the sheet, so a new tab redraws it. The capital
  // letter lets JSX treat the variable as a component.
  const { Page } = PAGES[page.value];
  return (
    <PlayerWindow
      next="inventory"
      title={host.entity.name || t('pause.stats.adventurer')}
      size="large"
      action={first === 'spells' ? 'castSpell' : 'characterSheet'}
      onClose={close}
      footer={
        page.value === 'spells' && spell.value ? (
          <>
            <ChoosePrompt label={t('spells.cast')} />
            <ActionPrompt action="recastSpell" label={t('spells.again')} />
            <QuickKeyButton shelf={host.quick} thing={spell.value} showMessage={notice.say} />
            <NoticeLine of={notice} />
          </>
        ) : (
          <>
            <KeyButton
              does={{ action: 'rest' }}
              label={t('keys.action.rest')}
              onPress={() => {
                // The sheet is closed first, and the host acts afterwards; the magic item button
                // keeps the same order.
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
        )
      }
      tabs={{ list, active: page.value, onSelect: (id) => (page.value = id) }}
    >
      <Page host={host} spell={spell} close={close} />
    </PlayerWindow>
  );
}

/**
 * Returns what `showWindow` returns, a function without arguments, while the sheet itself gets the
 * `close` that `showWindow` hands to the callback.
 */
export const showCharacterSheet = (host: SheetHost, first: SheetPage = 'stats'): (() => void) =>
  showWindow((close) => <Sheet host={host} first={first} close={close} />);
